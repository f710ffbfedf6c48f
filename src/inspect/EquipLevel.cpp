#include "inspect/EquipLevel.h"

#include <algorithm>
#include <array>
#include <random>

#include "engine/core/Archive.h"
#include "engine/core/Numbers.h"

static constexpr int maxKinds = 26;

static int GetItemLevel(int finds) {
    // Number of finds from which an item counts as level 6 to 10. In the game, epic items need
    // fewer finds for levels 9 and 10.
    static constexpr int findsForLevels[] = {3, 7, 13, 23, 43};
    return 5 + static_cast<int>(std::ranges::upper_bound(findsForLevels, finds) - findsForLevels);
}

std::string GetEquipLevel(const std::vector<std::string>& arguments) {
    const auto parseArgument = [&](std::size_t i) {
        return i < arguments.size() ? ReadNumber<std::int32_t>(arguments[i]).value_or(-1) : -1;
    };
    const int total = parseArgument(0), countTypePurple = parseArgument(1);
    if (total < 0 || countTypePurple < 1 || countTypePurple > maxKinds)
        throw ContentError(
            "expected two numbers: how many items a player finds in chests, and how many different "
            "items the chests can contain; the second number can be at most " +
            std::to_string(maxKinds));
    std::array<int, maxKinds> finds{};
    std::mt19937 random{std::random_device{}()};
    std::uniform_int_distribution<int> kind(0, countTypePurple - 1);
    for (int i = 0; i < total; ++i) ++finds[kind(random)];

    std::string text;
    for (const int level : {10, 9, 8, 7})
        text += std::to_string(level) + " 级数量：" +
                std::to_string(std::ranges::count(finds, level, GetItemLevel)) + "\n";
    return text;
}
