#include "engine/core/WorldTime.h"
#include "game/account/Account.h"
#include "game/account/requests/StoreRequests.h"
#include "game/data/GemPlaces.h"
#include "game/data/Gems.h"
#include "game/data/Loadouts.h"
#include "game/data/UserData.h"
#include "game/guild/GuildService.h"
#include "game/store/Chests.h"
#include "game/store/Prices.h"

static constexpr auto notBought = "购买失败，网络连接坏了……";
static constexpr auto notClaimed = "领取失败，网络连接坏了……";
static constexpr auto noStar = "<sprite name=\"star\">星尘不够……";
static constexpr auto noMoon = "<sprite name=\"moon\">月尘不够……";
static constexpr auto noWins = "胜场还没有集齐……";
static const std::string mostGemCases = "每天最多开启 " + std::to_string(gemCasesEachDay) + " 次……";
static const std::string mostMoonChests = "每天最多只能买 " + std::to_string(moonChestsEachDay) +
                                          " 次……\n<sprite name=\"moon\">月尘已返还啦。";

template <class T, class Take>
Account::Draws Account::Drawn(Task<Outcome<T>> asked, std::vector<Words> words, Take take) {
    const std::weak_ptr<StructUser> player = data.me;
    Task<Outcome<T>> counted = Counted(std::move(asked));
    const Outcome<T> outcome = co_await counted;
    if (!data.IsSignedIn(player)) co_return std::nullopt;
    if (outcome) {
        GachaResult result = take(outcome.data);
        if (!result.listDelta.empty()) co_return result;
    }

    app.loop.Run(*this, CatchUp());
    const auto matching = std::ranges::find(words, outcome.message, &Words::refusal);
    const Words& chosen = matching == words.end() ? words.back() : *matching;
    auto* screen = app.Find<PlayerScreen>();
    if (screen && chosen.isAlert) screen->Alert(chosen.text);
    if (screen && !chosen.isAlert) screen->Toast(chosen.text);
    co_return std::nullopt;
}

Account::Draws Account::Draw(GachaType type, int index, bool allOpen, int guildId) {
    return Entrust(app.loop, *this, Choose(type, index, allOpen, guildId));
}

static constexpr int giftOfSeven = 7;  // among the star chests

Account::Draws Account::Choose(GachaType type, int index, bool allOpen, int guildId) {
    switch (type) {
        case GachaType::STARCHEST:
            return index == giftOfSeven ? OpenStarGift() : OpenStarChest(index, allOpen);
        case GachaType::MOONCHEST:
            return OpenMoonChest(index == 0);
        case GachaType::PROMO:
            return OpenPromo(index);
        case GachaType::DAILYGIFT:
            return OpenGift(index);
        case GachaType::GEM:
            return OpenGemCase(index, allOpen);
        case GachaType::GUILD_DAILY:
            return OpenGuildGift(index, guildId);
        default:
            return []() -> Draws { co_return std::nullopt; }();
    }
}

// Home's chests for wins and the store's, each of which opens once a day.
Account::Draws Account::OpenStarChest(int index, bool allOpen) {
    return Drawn(api.Buy(int(GachaType::STARCHEST), index, allOpen),
                 {{"HasPaid", "已经买过了……"},
                  {"NoEnoughStar", noStar},
                  {"NoEnoughWins", noWins},
                  {"", notBought}},
                 [=, this](const StoreDex& drawn) {
                     data.dream.Change([&](StructDream& dream) {
                         if (index < std::ssize(starChests))
                             MarkOpened(dream, starChests[index], app.Get<WorldTime>().Now());
                         else
                             dream.taskCount -=
                                 ChestsForWins(dream.taskCount, allOpen) * winsForChest;
                     });
                     AddDust(-StoreCost(index, TypeStore::STARDREAM), 0);
                     return TakeItems(drawn.item);
                 });
}

Account::Draws Account::OpenStarGift() {
    return Drawn(
        api.ClaimStarGiftOfSeven(),
        {{"HasReceived", "已经领过了……"},
         {"NoEnoughWins", noWins},
         {"", "开启失败，网络连接坏了……"}},
        [this](const SevenDaysGiftStar& drawn) {
            data.sevenDaysGift.Change([](StructSevenDays& gifts) { gifts.hasReceived = true; });
            return TakeItems(drawn.item);
        });
}

Account::Draws Account::OpenMoonChest(bool isOneTime) {
    return Drawn(api.GachaMoonChest(isOneTime),
                 {{"ExceedTheLimit", mostMoonChests, true},
                  {"HasPaid", "已经买过了……"},
                  {"NoEnoughMoon", noMoon},
                  {"", notBought}},
                 [=, this](const StoreDex& drawn) {
                     const MoonChestPrice price =
                         GetMoonChestPrice(isOneTime, data.dream.Get().moonChest0);
                     data.dream.Change([&](StructDream& dream) {
                         dream.moonChest0 -= price.tickets;
                         dream.dreamMoon = app.Get<WorldTime>().Now();
                         dream.dreamMoonCount += isOneTime ? 1 : 10;
                     });
                     AddDust(0, -price.moon);
                     return TakeDraw(drawn);
                 });
}

Account::Draws Account::OpenPromo(int index) {
    const StructPromo offer = data.promo.Get().at(index);
    return Drawn(api.BuyPromo(index),
                 {{"NoValidIDReceipt", "限时促销结束了……"},
                  {"NoValidMoon", noMoon},
                  {"HasBought", "已经买过了……"},
                  {"AlreadyMax", "已经满级啦！"},
                  {"", notBought}},
                 [=, this](Nothing) {
                     data.promo.Change([=](std::vector<StructPromo>& offers) {
                         for (StructPromo& other : offers)
                             if (other.idReceipt == offer.idReceipt) other.hasPurchased = 1;
                     });
                     AddDust(0, -StoreCost(index, TypeStore::PROMO));
                     return TakeItems({{.itemId = offer.itemId, .count = 1, .type = offer.type}});
                 });
}

Account::Draws Account::OpenGift(int index) {
    return Drawn(
        api.Gift(index),
        {{"SeasonCardExpired", "季卡过期了……"}, {"HasReceived", "已经领过了……"}, {"", notClaimed}},
        [=, this](const StoreDex& drawn) {
            data.dream.Change([&](StructDream& dream) {
                (index == 1 ? dream.giftStar : dream.giftMoon) = app.Get<WorldTime>().Now();
            });
            return TakeDraw(drawn);
        });
}

Account::Draws Account::OpenGuildGift(int index, int guildId) {
    const auto& guild = data.me->guild.Get();
    if (!guild || guild->id < 1) {
        ToastPlayer(app, notClaimed);
        return []() -> Draws { co_return std::nullopt; }();
    }
    return Drawn(api.GuildDailyGiftClaimAsync(guildId, index),
                 {{"UserNotInThisGuild", "你不在这个公会里……"},
                  {"GuildNotFound", "公会不存在……"},
                  {"GuildMonthlyCardExpired", "公会月卡过期了……"},
                  {"GuildGiftAlreadyClaimedToday", "已经领过了……"},
                  {"GuildGiftNotAvailableForNewMembers", "新成员第二天才能领……"},
                  {"", notClaimed}},
                 [=, this](const StoreDex& drawn) {
                     const std::int64_t now = app.Get<WorldTime>().Now();
                     app.Get<GuildService>().myGuild.Change([=](std::optional<GuildDetail>& mine) {
                         if (mine) (index == 0 ? mine->stats.paidAt : mine->stats.freeAt) = now;
                     });
                     return TakeDraw(drawn);
                 });
}

Account::Draws Account::OpenGemCase(int index, bool allOpen) {
    constexpr int chestOfHome = 3;
    return Drawn(api.BuyGemCase(index, allOpen),
                 {{"ExceedTheLimit", mostGemCases},
                  {"NoEnoughStar", noStar},
                  {"NoEnoughMoon", noMoon},
                  {"NoEnoughWins", noWins},
                  {"", notBought}},
                 [=, this](const GemsData& drawn) {
                     const int price = StoreCost(index, TypeStore::GEMCASE);
                     if (index >= chestOfHome)
                         data.dream.Change([=](StructDream& dream) {
                             dream.gemChest = allOpen ? 0 : dream.gemChest - 1;
                         });
                     else
                         AddDust(index == 0 ? -price : 0, index == 0 ? 0 : -price);
                     return TakeGems(drawn.gems);
                 });
}

GachaResult Account::TakeDraw(const StoreDex& drawn) {
    data.dream.Change([&](StructDream& dream) {
        dream.legendCount = drawn.legendCount;
        dream.wishCount = drawn.wishCount;
    });
    return TakeItems(drawn.item);
}

// Copies beyond a piece's highest level are paid back in dust.
GachaResult Account::TakeItems(const std::vector<ItemRaw>& drawn) {
    GachaResult result;
    for (const ItemRaw& item : drawn) {
        result.listDelta.push_back(Convert2LookItem(tables, item));
        result.fromItems.push_back(Add(item.itemId, item.type, item.count));
        result.toItems.push_back(result.fromItems.back());
        result.toItems.back().count += item.count;
        AddDust(item.star, item.moon);
    }
    ItemsChanged();
    return result;
}

GachaResult Account::TakeGems(const std::vector<GemItem>& drawn) {
    GachaResult result;
    for (const GemItem& gem : drawn) {
        const auto held = [&] {
            const auto found = std::ranges::find(data.gemsLeft, gem.gemId, &GemItem::gemId);
            const GemItem now = found == data.gemsLeft.end() ? GemItem{.gemId = gem.gemId} : *found;
            return ToLookItem(tables, now).value_or(LookItem{});
        };
        result.listDelta.push_back(ToLookItem(tables, gem).value_or(LookItem{}));
        result.fromItems.push_back(held());
        for (int scheme = ItemSchemeMin; scheme <= ItemSchemeMax; ++scheme)
            AddCountByScheme(data.gemsLeft, gem.gemId, scheme, GetCountByScheme(gem, scheme));
        result.toItems.push_back(held());
    }
    ItemsChanged();
    return result;
}
