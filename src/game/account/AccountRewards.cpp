#include "engine/core/WorldTime.h"
#include "game/account/Account.h"
#include "game/account/requests/GuildRequests.h"
#include "game/account/requests/StoreRequests.h"
#include "game/data/GuildRules.h"
#include "game/data/UserData.h"
#include "game/guild/GuildService.h"
#include "game/home/Progress.h"
#include "game/ranks/SeasonalRankService.h"

void Account::AddMedals(int medals) { data.me->medal.Set(data.me->medal.Get() + medals); }

void Account::AddWins(int wins, int points) {
    data.dream.Change([=](StructDream& dream) { CreditWins(dream, wins, points); });
    data.sevenDaysGift.Change(CountForGift);
}

Task<Outcome<BasicClass>> Account::ClaimLevelMoon(int level, bool isPaid) {
    return Then(api.GetLevelMoonReward(level, isPaid), [=, this](const BasicClass& moon) {
        data.levelReward.Change(
            [=](StructLevelReward& claimed) { (isPaid ? claimed.paid : claimed.free) = level; });
        AddDust(0, moon.Number().value_or(0));
    });
}

Task<Outcome<BasicClass>> Account::ClaimSeasonMoon(int battle, bool isPaid) {
    return Then(api.GetSeasonalRankMoonReward(battle, isPaid), [=, this](const BasicClass& moon) {
        app.Get<SeasonalRankService>().status.Change(
            [=](SeasonalRankStatus& claimed) { (isPaid ? claimed.paid : claimed.free) = battle; });
        AddDust(0, moon.Number().value_or(0));
    });
}

Task<Outcome<BasicClass>> Account::ClaimDuel() {
    return Then(api.SetActivity(),
                [this](const BasicClass& moon) { AddDust(0, moon.Number().value_or(0)); });
}

Task<Outcome<BasicClass>> Account::ClaimLevelLegend(int id, ItemType type, int level) {
    return Then(api.LevelRewardReceive(id, type, level), [=, this](const BasicClass&) {
        data.levelReward.Change([=](StructLevelReward& claimed) {
            if (level == 5) claimed.legend5 = 1;
            if (level == 15) claimed.legend15 = 1;
            if (level == 25) claimed.legend25 = 1;
        });
        Add(id, type, 1);
        ItemsChanged();
    });
}

Task<Outcome<BasicClass>> Account::ClaimSeasonLegend(int id, ItemType type, int battle) {
    return Then(api.SeasonalRankRewardReceive(id, type, battle), [=, this](const BasicClass&) {
        app.Get<SeasonalRankService>().status.Change(
            [](SeasonalRankStatus& claimed) { claimed.legend5 = 1; });
        Add(id, type, 1);
        ItemsChanged();
    });
}

Task<Outcome<BasicClass>> Account::ClaimRechargeLegend(int id, ItemType type) {
    return Then(api.RechargeReceive(id, type), [=, this](const BasicClass& sum) {
        data.recharge.Change(
            [&](StructRecharge& recharge) { recharge.received = sum.Number().value_or(0); });
        Add(id, type, 1);
        ItemsChanged();
    });
}

Task<Outcome<SevenDaysGiftMoon>> Account::ClaimMoonGiftOfSeven() {
    return Then(api.ClaimMoonGiftOfSeven(), [this](const SevenDaysGiftMoon& chests) {
        data.sevenDaysGift.Change([](StructSevenDays& gifts) { gifts.hasReceived = true; });
        data.dream.Change([&](StructDream& dream) { dream.moonChest0 = chests.content; });
    });
}

Task<Outcome<PromotionItemRewardResponse>> Account::ClaimPromotion(int itemId) {
    return Then(
        api.PickupPromotionItem(data.promotionActivity.Get().id, itemId),
        [=, this](const PromotionItemRewardResponse& answer) {
            const PromotionItemReward& reward = answer.promotionReward;
            data.promotionActivity.Change([&](PromotionActivity& festival) {
                for (PromotionItem& item : festival.promotions) {
                    if (item.id != itemId) continue;
                    item.hasPurchased = 1;
                    if (item.type == PromotionType::PromotionSpecifiedLookItem)
                        Add(item.itemId, item.itemType, 1);
                }
            });
            data.dream.Change([&](StructDream& dream) { dream.moonChest0 += reward.moonChest; });
            AddDust(reward.star, reward.moon);
            ItemsChanged();
        });
}

Task<Outcome<BasicClass>> Account::ClaimOnboarding(int position) {
    constexpr int moon = 100;
    return Then(api.OnboardingUpdate(position), [this](const BasicClass& tasks) {
        data.dream.Change([&](StructDream& dream) { dream.onboarding = tasks.content; });
        AddDust(0, moon);
    });
}

Task<Outcome<GuildResponse>> Account::FoundGuild(std::string name, std::string announce,
                                                 std::string avatar) {
    return Then(api.GuildCreateAsync(std::move(name), std::move(announce), std::move(avatar)),
                [this](const GuildResponse& founded) {
                    AddDust(0, -guildPriceMoon);
                    data.me->guild.Set(founded.guild);
                });
}

Task<Outcome<int>> Account::ClaimGuildReward(int guildId) {
    return Then(api.GuildRewardProgressClaimAsync(guildId), [=, this](int moon) {
        AddDust(0, moon);
        app.Get<GuildService>().EditMyGuild(
            guildId, [](GuildDetail& mine) { mine.stats.rewardProgress %= fullGuildProgress; });
    });
}

Task<Outcome<>> Account::CarryTreasures(std::vector<TreasureMeta> treasures) {
    std::vector<TreasureItem> items;
    for (const TreasureMeta& treasure : treasures) items.push_back({treasure.id, treasure.tag2});
    return Then(api.UpdateEnhanceTreasures(std::move(items)),
                [=, this](Nothing) { data.me->pvpEnhanceTreasures.Set(treasures); });
}

Task<Outcome<>> Account::EarnAchievement(int id) {
    return Then(api.VerifyAchievement(id), [=, this](Nothing) {
        const AchievementMeta* row = tables.GetAchievementById(id);
        auto held = data.me->achievementItems.Get();
        if (!row || std::ranges::count(held, id, &AchievementItem::id) > 0) return;
        held.push_back(ToAchievementItem(*row));
        held.back().createTime = app.Get<WorldTime>().Now();
        data.me->achievementItems.Set(std::move(held));
    });
}
