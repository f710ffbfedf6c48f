#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

// Battles that one player fights alone are reported by the client. The sign covers the report: the
// token given out at the battle's start, the state as sent, the player, and the scores in the order
// of the form. Client and game server share the salt, the setting BattleSalt.
std::string BattleSign(std::string_view token, std::string_view state, std::string_view salt,
                       std::int32_t userId, std::initializer_list<std::int32_t> scores);
