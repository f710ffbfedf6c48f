#pragma once
// Rows of the table of achievements. Each field has the name of its column.
#include "engine/records/Enum.h"
#include "engine/records/Record.h"

ENUM(AchievementType, Exclusive, Level, Equipment, Special)
ENUM(NotifyType, Notification, Popup, RedDot)

struct AchievementMeta {
    std::int32_t id = 0;
    std::string name;
    std::string image;          // name of the image that shows the badge
    std::int32_t priority = 0;  // smaller numbers are listed first
    std::string description;
    AchievementType type{};
    NotifyType notifyType{};
    RECORD(AchievementMeta, id, name, image, priority, description, type, notifyType)
};
