#include "game/data/DailyGifts.h"

#include "game/data/GameDay.h"
#include "game/data/GuildDetail.h"
#include "game/data/GuildRules.h"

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
    // On their first day, members get no gift from a monthly card that the guild already had.
    if (HasJoinedToday(detail, now) && detail.guild.lastMonthlyCardAt < detail.stats.joinAt)
        return false;
    return IsMonthlyCardAvailable(detail.guild, now) && IsGiftNotClaimed(detail.stats.paidAt, now);
}
