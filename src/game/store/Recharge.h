#pragma once
#include <vector>

// Players get a legendary item of their choice for each of the returned totals. The rewards must be
// claimed in this order.
std::vector<int> CumulativeRechargeList();  // total payments that bring a reward, in fen

// Returns the total payments to show in the list of rewards: all that the player has reached, and
// those that need less than 2400 yuan more. `total` is what the player has paid so far.
std::vector<int> GetShownRewardedPaymentTotals(int total);

// Returns the total payment whose reward the player can claim next. `received` is the one whose
// reward was claimed last; any other number means that none was claimed yet. Returns 0 after the
// last reward.
int GetNextRewardedPaymentTotal(int received);
