#include "game/data/GuildRules.h"

#include "game/data/GameDay.h"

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

bool IsGiftNotClaimed(std::int64_t lastTimeReceived, std::int64_t now) {
    return now >= TimeStampToEndOfDay(lastTimeReceived);
}

static bool HasJoinedToday(const GuildDetail& detail, std::int64_t now) {
    return TimeStampToEndOfDay(detail.stats.joinAt) >= TimeStampToEndOfDay(now);
}

bool IsFreeGiftAvailable(const GuildDetail& detail, std::int64_t now) {
    return !HasJoinedToday(detail, now) && IsGiftNotClaimed(detail.stats.freeAt, now);
}

bool IsPaidGiftAvailable(const GuildDetail& detail, std::int64_t now) {
    // A player who has joined today gets nothing from a monthly card that was bought before that.
    if (HasJoinedToday(detail, now) && detail.guild.lastMonthlyCardAt < detail.stats.joinAt)
        return false;
    return IsMonthlyCardAvailable(detail.guild, now) && IsGiftNotClaimed(detail.stats.paidAt, now);
}
