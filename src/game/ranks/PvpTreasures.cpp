#include "game/ranks/PvpTreasures.h"

#include <algorithm>

bool PvpTreasures::IsSelected(const TreasureMeta& treasure) const {
    return std::ranges::count(selected.Get(), treasure) > 0;
}

bool PvpTreasures::IsNextLowerTierSelected(const TreasureMeta& treasure) const {
    return treasure.tag2 == 1 || std::ranges::any_of(selected.Get(), [&](const auto& other) {
               return other.tag1 == treasure.tag1 && other.tag2 == treasure.tag2 - 1;
           });
}

void PvpTreasures::Select(const TreasureMeta& treasure) {
    if (HasMaxTreasures() || IsSelected(treasure) || !IsNextLowerTierSelected(treasure)) return;
    selected.ChangeValue([&](auto& treasures) { treasures.push_back(treasure); });
}

void PvpTreasures::Unselect(const TreasureMeta& treasure) {
    if (!IsSelected(treasure)) return;
    selected.ChangeValue([&](auto& treasures) {
        std::erase_if(treasures, [&](const TreasureMeta& other) {
            return other.tag1 == treasure.tag1 && other.tag2 >= treasure.tag2;
        });
    });
}
