#pragma once
#include <cstdint>

struct SuitInfo {                  // skill that a player has in battle because of a complete suit
    bool active = false;           // whether the suit is complete
    std::int32_t equipId = 0;      // id of the skill in the table Equip
    std::int32_t level = 0;        // level of the skill
    float value1 = 0, value2 = 0;  // numbers in the skill's description
};
