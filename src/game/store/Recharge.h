#pragma once
#include <vector>

// Returns the total payments, in fen, for which players get a legendary item of their choice. The
// rewards must be claimed in this order.
std::vector<int> CumulativeRechargeList();

// Returns the steps that the player sees: all that they have reached, and those that need less than
// 2400 yuan more.
std::vector<int> GetVisibleRecharges(int total);

// Returns the step whose reward is claimed after that of `received`. If `received` is not a step,
// nothing has been claimed yet, and the first step is returned. Returns 0 after the last one.
int GetNextRecharge(int received);
