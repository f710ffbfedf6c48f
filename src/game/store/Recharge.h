#pragma once
#include <vector>

// Returns the payment totals, in fen, for which players get a legendary item of their choice, one
// for each total. The rewards must be claimed in this order.
std::vector<int> CumulativeRechargeList();

// Returns the totals from CumulativeRechargeList that are visible in the list of rewards: all that
// the player has reached, and those that need less than 2400 yuan more. `total` is what the player
// has paid so far, in fen.
std::vector<int> GetPaymentTotalsOfVisibleRewards(int total);

// Returns the total from CumulativeRechargeList whose reward the player can claim next, or 0 after
// the last reward. `received` is the total whose reward was claimed last. If it is not in the list,
// such as 0, no reward was claimed yet.
int GetNextRewardedPaymentTotal(int received);
