#pragma once
#include "engine/records/Record.h"

// A player as a member of their guild. Times are Unix seconds.
struct GuildStats {
    std::int32_t user = 0;
    std::int32_t guildId = 0;
    std::int32_t contribution = 0;    // points for supporting the guild
    std::int32_t rewardProgress = 0;  // percent; from 100 on, the reward can be claimed
    std::int64_t paidAt = 0;  // when the daily gift of the guild's monthly card was last claimed
    std::int64_t freeAt = 0;  // when the free daily gift was last claimed
    std::int64_t joinAt = 0;
    bool hasMutedChat = false;  // the player gets no notifications of messages in the guild's chat
    RECORD(GuildStats, user, guildId, contribution, rewardProgress, paidAt, freeAt, joinAt,
           hasMutedChat)
    bool operator==(const GuildStats&) const = default;
};
