#include "game/data/GuildRules.h"

#include "game/data/GuildDetail.h"
#include "game/data/StructUser.h"

int GetClaimableMoonDust(const GuildStats& member) {
    constexpr int moonForFullProgress = 10;
    return member.rewardProgress / fullGuildProgress * moonForFullProgress;
}

bool AmIOwner(const StructUser& me, const Guild& guild) { return guild.user == me.userId; }

bool AmIInGuild(const StructUser& me, const Guild& guild) {
    const std::optional<Guild>& ownGuild = me.guild.Get();
    return ownGuild && ownGuild->id > 0 && ownGuild->id == guild.id;
}

GuildRole GetRoleInGuild(const StructUser& me, const Guild& guild) {
    if (AmIInGuild(me, guild)) return AmIOwner(me, guild) ? GuildRole::Leader : GuildRole::Member;
    const std::optional<Guild>& ownGuild = me.guild.Get();
    return ownGuild && ownGuild->id > 0 ? GuildRole::OtherGuild : GuildRole::NoGuild;
}

bool IsMonthlyCardAvailable(const Guild& guild, std::int64_t now) {
    return now < guild.monthlyCardExpiredAt;
}
