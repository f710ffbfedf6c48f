#pragma once
#include "game/data/AchievementRows.h"

// Id of the achievement whose name and description are different for each player who has it.
constexpr std::int32_t exclusiveAchievementId = 1;

struct AchievementItem {  // an achievement from the tables, and when the player got it
    std::int32_t id = 0;
    std::string name;
    std::string image;          // name of the image that shows the badge
    std::int32_t priority = 0;  // smaller numbers are listed first
    std::string description;
    AchievementType type{};
    NotifyType notifyType{};
    std::int64_t createTime = 0;  // 0 if the player does not have the achievement
    bool myself = false;          // not used
    bool operator==(const AchievementItem&) const = default;
};
