#pragma once
// A guild with its members, and applications to join it, as the game server sends them. Times are
// Unix seconds.
#include "game/data/Guild.h"
#include "game/data/GuildStats.h"
#include "game/data/Relationship.h"

struct GuildMember {
    std::int32_t user = 0;
    std::int32_t guildId = 0;
    std::string name;
    std::string image;
    std::int32_t medal = 0;  // medals, which determine the player's level
    std::int32_t score = 0;
    RelationshipType relationship{};
    std::int64_t seasonCard = 0;    // when the season card ends
    std::int32_t contribution = 0;  // points for supporting the guild
    bool selected = false;          // see GuildPkDefenceResponse; false in other responses
    RECORD(GuildMember, user, guildId, name, image, medal, score, relationship, seasonCard,
           contribution, selected)
    bool operator==(const GuildMember&) const = default;
};

struct GuildApply {  // a player's application to join a guild
    std::int32_t id = 0, guildId = 0;
    std::int32_t user = 0;
    GuildApplyStatus status{};
    std::int64_t createdAt = 0, updatedAt = 0;
    RECORD(GuildApply, id, guildId, user, status, createdAt, updatedAt)
    bool operator==(const GuildApply&) const = default;
};

struct GuildApplyDetail {  // an application and the player who has sent it
    GuildApply guildApply;
    GuildMember applyUser;
    RECORD(GuildApplyDetail, guildApply, applyUser)
    bool operator==(const GuildApplyDetail&) const = default;
};

struct GuildDetail {
    Guild guild;
    std::vector<GuildMember> members;
    GuildStats stats;
    std::int32_t rank = 0;  // rank among all guilds in the guild war; 0 or less if it has none
    RECORD(GuildDetail, guild, members, stats, rank)
    bool operator==(const GuildDetail&) const = default;
};

enum class GuildMonthlyRewardType { Moon = 1, Star };
enum class GuildMonthlyRewardStatus { Locked = 1, Unlocked, Claimed };

struct GuildMonthlyReward {  // not used
    GuildMonthlyRewardType type{};
    GuildMonthlyRewardStatus state{};
    bool operator==(const GuildMonthlyReward&) const = default;
};
