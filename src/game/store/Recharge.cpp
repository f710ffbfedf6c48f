#include "game/store/Recharge.h"

#include <algorithm>

std::vector<int> CumulativeRechargeList() {
    constexpr int evenSteps = 166, first = 200000, step = 60000;
    std::vector<int> steps{20000, 50000, 90000, 140000};
    for (int i = 0; i < evenSteps; ++i) steps.push_back(first + step * i);
    return steps;
}

std::vector<int> GetPaymentTotalsOfVisibleRewards(int total) {
    constexpr int visibleRange = 240000;
    std::vector<int> steps = CumulativeRechargeList();
    std::erase_if(steps, [total](int sum) { return sum - visibleRange >= total; });
    return steps;
}

int GetNextRewardedPaymentTotal(int received) {
    const std::vector<int> steps = CumulativeRechargeList();
    const auto last = std::ranges::find(steps, received);
    if (last == steps.end()) return steps.front();
    return last + 1 == steps.end() ? 0 : *(last + 1);
}
