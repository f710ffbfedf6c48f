#pragma once
#include <string>

// What the gifts of a player's first seven days hold. Epic pieces get likelier as they level up.
std::string SevenDaysRules(int playerLevel);
