#pragma once
#include <cstdint>
#include <initializer_list>
#include <string>
#include <string_view>

// Returns the signature for the result of a battle that the player has fought alone. `token` is
// from the start of the battle, `state` is the battle's state as it is sent, and `scores` are in
// the order of the request's fields. `salt` is the setting BattleSalt, which client and game server
// share.
std::string SignBattleResult(std::string_view token, std::string_view state, std::string_view salt,
                             std::int32_t userId, std::initializer_list<std::int32_t> scores);
