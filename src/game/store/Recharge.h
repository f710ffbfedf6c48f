#pragma once
#include <vector>

// The sums of money, in fen, at which players choose a legendary piece. They are claimed in order.
std::vector<int> CumulativeRechargeList();

// What players see of them: all that they have reached, and the next within 2400 yuan.
std::vector<int> RechargesInReach(int total);

// The one to claim after `received`, which is the last one or, before the first, any other number.
int NextRecharge(int received);
