#pragma once
#include <cstdint>

struct SuitInfo {  // skill that a complete legendary suit gives a player in battle
    bool active = false;
    std::int32_t equipId = 0;
    std::int32_t level = 0;
    float value1 = 0, value2 = 0;  // numbers in the skill's description
};
