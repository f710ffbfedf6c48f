#include "server/DailyReset.h"

#include "game/data/GameDay.h"
#include "server/Offers.h"
#include "server/Season.h"

static constexpr int lastGiftDay = 7;

// New players get seven gifts, at most one a day. Makes the next gift available if the player has
// claimed the previous one.
static void BeginGiftDay(StructSevenDays& gifts) {
    if (!gifts.ongoing || !gifts.hasReceived) return;
    gifts.ongoing = gifts.days < lastGiftDay;
    gifts.days += gifts.ongoing;
    gifts.battleCount = 0;
    gifts.hasReceived = false;
}

static void BeginSeason(PlayerRecord& player, std::int32_t season) {
    constexpr int firstScore = 1000;
    if (player.season == season) return;
    player.season = season;
    player.me.honor = 0;
    player.seasonalRank = {.myScore = firstScore};
}

void UpdateFestivalTexts(PromotionActivity& running, const PromotionActivity& festival) {
    if (running.id != festival.id) return;
    for (PromotionItem& item : running.promotions) {
        const auto now = std::ranges::find(festival.promotions, item.id, &PromotionItem::id);
        if (now == festival.promotions.end()) continue;
        const std::int32_t hasPurchased = item.hasPurchased;
        item = *now;
        item.hasPurchased = hasPurchased;
    }
}

void ResetDaily(PlayerRecord& player, std::int64_t now, const LootTable& pieces,
                const PromotionActivity& festival) {
    StructMe& me = player.me;
    if (now >= me.timestamp && now < player.day.end) return;
    me.timestamp = me.dream.timeStamp = TimeStampToStartOfDay(now);
    player.day = {.end = TimeStampToEndOfDay(now)};
    BeginGiftDay(me.sevenDays);
    BeginSeason(player, SeasonAt(now).id);
    player.seasonalRank.battle = player.seasonalRank.task = 0;
    me.dream.dreamMoonCount = 0;
    me.promoList = OffersOfDay(player.Id(), me.timestamp, pieces);
    if (me.promotionActivity.id != festival.id) me.promotionActivity = festival;
}
