#include "game/store/Recharge.h"

#include <algorithm>

std::vector<int> CumulativeRechargeList() {
    constexpr int evenSteps = 166, first = 200000, step = 60000;
    std::vector<int> sums{20000, 50000, 90000, 140000};
    for (int i = 0; i < evenSteps; ++i) sums.push_back(first + step * i);
    return sums;
}

std::vector<int> RechargesInReach(int total) {
    constexpr int reach = 240000;
    std::vector<int> sums = CumulativeRechargeList();
    std::erase_if(sums, [total](int sum) { return sum - reach >= total; });
    return sums;
}

int NextRecharge(int received) {
    const std::vector<int> sums = CumulativeRechargeList();
    const auto last = std::ranges::find(sums, received);
    if (last == sums.end()) return sums.front();
    return last + 1 == sums.end() ? 0 : *(last + 1);
}
