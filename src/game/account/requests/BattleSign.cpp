#include "game/account/requests/BattleSign.h"

#include "engine/encoding/Encoding.h"

std::string SignBattleResult(std::string_view token, std::string_view state, std::string_view salt,
                             std::int32_t userId, std::initializer_list<std::int32_t> scores) {
    std::string text;
    text.append(token).append(state).append(salt).append(std::to_string(userId));
    for (const std::int32_t score : scores) text += std::to_string(score);
    return SHA256(text);
}
