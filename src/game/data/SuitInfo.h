#pragma once
#include <cstdint>

// The skill that a player has in battle because of a complete suit.
struct SuitInfo {
    bool active = false;
    std::int32_t equipId = 0, level = 0;
    float value1 = 0, value2 = 0;
};
