#pragma once
#include <cstdint>

struct Guild;
struct GuildStats;
struct StructUser;

constexpr int maxGuildMembers = 10, guildPriceMoon = 200;
constexpr int fullGuildProgress = 100;  // reward progress at which a member can claim moon dust
constexpr int firstNiceId = 1000;       // a guild's niceId is its id plus this number

int GetClaimableMoonDust(const GuildStats& member);  // 0 until the reward progress is full

bool AmIOwner(const StructUser& me, const Guild& guild);
bool AmIInGuild(const StructUser& me, const Guild& guild);

// A player's role in a certain guild. With OtherGuild, the player is in another one.
enum class GuildRole { Leader, Member, NoGuild, OtherGuild };
GuildRole GetRoleInGuild(const StructUser& me, const Guild& guild);

// Returns whether the guild has a valid monthly card. `now` is in Unix seconds.
bool IsMonthlyCardAvailable(const Guild& guild, std::int64_t now);
