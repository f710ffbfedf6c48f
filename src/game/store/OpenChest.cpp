#include "game/store/OpenChest.h"

#include "game/data/GemSlots.h"
#include "game/data/Gems.h"
#include "game/data/Loadouts.h"
#include "game/data/UserData.h"
#include "game/guild/GuildChanges.h"
#include "game/store/Chests.h"
#include "game/store/StoreChanges.h"
#include "game/store/UnseenItems.h"

using DrawTask = Task<std::optional<GachaResult>>;

static constexpr auto notBought = "购买失败，网络连接坏了……";
static constexpr auto notClaimed = "领取失败，网络连接坏了……";
static constexpr auto noStar = "<sprite name=\"star\">星尘不够……";
static constexpr auto noMoon = "<sprite name=\"moon\">月尘不够……";
static constexpr auto noWins = "胜场还没有集齐……";
static const std::string mostGemCases = "每天最多开启 " + std::to_string(gemCasesEachDay) + " 次……";
static const std::string mostMoonChests = "每天最多只能买 " + std::to_string(moonChestsEachDay) +
                                          " 次……\n<sprite name=\"moon\">月尘已返还啦。";

struct Wording {
    std::string_view refusal, text;
    bool isAlert = false;
};

// Returns each drawn item with the player's total before and after it. The totals are based on
// `before`, the account before the request: after a lost response, the current account may not
// contain the items yet.
static GachaResult ResultOf(const Tables& tables, const StructMe& before,
                            const std::vector<ItemRaw>& drawn) {
    const auto held = [&](ItemRaw piece, std::size_t draws) {
        const StructItem* item = GetItemFromRawData(before.item, piece.itemId, piece.type);
        piece = {.itemId = piece.itemId, .count = item ? item->count : 0, .type = piece.type};
        for (std::size_t i = 0; i < draws; ++i)
            if (drawn[i].itemId == piece.itemId && drawn[i].type == piece.type)
                piece.count += drawn[i].count;
        return Convert2LookItem(tables, piece);
    };
    GachaResult result;
    for (std::size_t i = 0; i < drawn.size(); ++i) {
        result.listDelta.push_back(Convert2LookItem(tables, drawn[i]));
        result.fromItems.push_back(held(drawn[i], i));
        result.toItems.push_back(held(drawn[i], i + 1));
    }
    return result;
}

static GachaResult ResultOf(const Tables& tables, const StructMe& before,
                            const std::vector<GemItem>& drawn) {
    std::vector<GemItem> gems = before.gems;
    const auto show = [&](const GemItem& gem) {
        return ToLookItem(tables, gem).value_or(LookItem{});
    };
    const auto held = [&](int id) {
        const auto found = std::ranges::find(gems, id, &GemItem::gemId);
        return show(found == gems.end() ? GemItem{.gemId = id} : *found);
    };
    GachaResult result;
    for (const GemItem& gem : drawn) {
        result.listDelta.push_back(show(gem));
        result.fromItems.push_back(held(gem.gemId));
        for (int scheme = ItemSchemeMin; scheme <= ItemSchemeMax; ++scheme)
            AddCountByScheme(gems, gem.gemId, scheme, GetCountByScheme(gem, scheme));
        result.toItems.push_back(held(gem.gemId));
    }
    return result;
}

static const std::vector<ItemRaw>& DrawnIn(const StoreDex& answer) { return answer.item; }
static const std::vector<ItemRaw>& DrawnIn(const SevenDaysGiftStar& answer) { return answer.item; }
static const std::vector<GemItem>& DrawnIn(const GemsData& answer) { return answer.gems; }

// Shows the message for a refusal. The last message is used for refusals that are not in the list.
static void ShowError(const App& app, const std::string& refusal,
                      const std::vector<Wording>& words) {
    const auto matching = std::ranges::find(words, refusal, &Wording::refusal);
    const Wording& chosen = matching == words.end() ? words.back() : *matching;
    auto* screen = app.Find<MessageDisplay>();
    if (!screen) return;
    chosen.isAlert ? screen->Alert(chosen.text) : screen->Toast(chosen.text);
}

// Sends a request that opens something, and returns the drawn items. `offeredItems` contains the
// items if the response does not. The items are saved until the player has seen them, even if the
// screen has closed or the response was late.
template <class Request>
static DrawTask RequestDraw(App& app, Request ask, std::vector<Wording> words,
                            std::vector<ItemRaw> offered = {}) {
    using Answer = typename Request::Data;
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const StructMe before = data.account.Get();
    const auto take = [&app, before, offered](const Answer& answer) {
        const auto& tables = app.Get<Tables>();
        GachaResult result;
        if constexpr (std::is_same_v<Answer, Nothing>)
            result = ResultOf(tables, before, offered);
        else
            result = ResultOf(tables, before, DrawnIn(answer));
        AddUnseenItems(app, result.listDelta);
        return result;
    };
    const Response<Answer> outcome = co_await app.Get<Account>().Execute(ask, take);
    if (!data.IsSignedIn(player)) co_return std::nullopt;
    if (outcome) {
        GachaResult result = take(outcome.data);
        if (!result.listDelta.empty()) co_return result;
    }
    ShowError(app, outcome.message, words);
    co_return std::nullopt;
}

// Opens a star chest: one of the store, one that the player got for wins, or a gift of the first
// week.
static DrawTask OpenStarChest(App& app, const ChestToOpen& chest) {
    constexpr int giftOfSeven = 7;
    if (chest.index == giftOfSeven)
        return RequestDraw(app, ClaimStarGiftOfSevenRequest{},
                           {{"HasReceived", "已经领过了……"},
                            {"NoEnoughWins", noWins},
                            {"", "开启失败，网络连接坏了……"}});
    return RequestDraw(app, BuyRequest{int(GachaType::STARCHEST), chest.index, chest.allOpen},
                       {{"HasPaid", "已经买过了……"},
                        {"NoEnoughStar", noStar},
                        {"NoEnoughWins", noWins},
                        {"", notBought}});
}

static DrawTask OpenMoonChest(App& app, bool isOneTime) {
    return RequestDraw(app, GachaMoonChestRequest{isOneTime},
                       {{"ExceedTheLimit", mostMoonChests, true},
                        {"HasPaid", "已经买过了……"},
                        {"NoEnoughMoon", noMoon},
                        {"", notBought}});
}

static DrawTask OpenPromo(App& app, int receipt) {
    ItemRaw piece{.count = 1};
    for (const StructPromo& offer : app.Get<Data>().account.Get().promoList)
        if (offer.idReceipt == receipt) piece = {offer.itemId, 1, offer.type};
    return RequestDraw(app, BuyPromoRequest{receipt, piece.itemId, std::int32_t(piece.type)},
                       {{"NoValidIDReceipt", "限时促销结束了……"},
                        {"NoValidMoon", noMoon},
                        {"HasBought", "已经买过了……"},
                        {"AlreadyMax", "已经满级啦！"},
                        {"", notBought}},
                       {piece});
}

static DrawTask OpenGift(App& app, bool isFree) {
    const std::vector<Wording> words{
        {"SeasonCardExpired", "季卡过期了……"}, {"HasReceived", "已经领过了……"}, {"", notClaimed}};
    return isFree ? RequestDraw(app, GiftFreeRequest{}, words)
                  : RequestDraw(app, GiftPaidRequest{}, words);
}

static DrawTask OpenGuildGift(App& app, bool isFree, int guildId) {
    const std::vector<Wording> words{{"UserNotInThisGuild", "你不在这个公会里……"},
                                     {"GuildNotFound", "公会不存在……"},
                                     {"GuildMonthlyCardExpired", "公会月卡过期了……"},
                                     {"GuildGiftAlreadyClaimedToday", "已经领过了……"},
                                     {"GuildGiftNotAvailableForNewMembers", "新成员第二天才能领……"},
                                     {"", notClaimed}};
    return isFree ? RequestDraw(app, GuildGiftFreeRequest{guildId}, words)
                  : RequestDraw(app, GuildGiftPaidRequest{guildId}, words);
}

static DrawTask OpenGemCase(App& app, const ChestToOpen& chest) {
    return RequestDraw(app, BuyGemCaseRequest{chest.index, chest.allOpen},
                       {{"ExceedTheLimit", mostGemCases},
                        {"NoEnoughStar", noStar},
                        {"NoEnoughMoon", noMoon},
                        {"NoEnoughWins", noWins},
                        {"", notBought}});
}

static DrawTask SendOpenRequest(App& app, const ChestToOpen& chest) {
    switch (chest.type) {
        case GachaType::STARCHEST:
            return OpenStarChest(app, chest);
        case GachaType::MOONCHEST:
            return OpenMoonChest(app, chest.index == 0);
        case GachaType::PROMO:
            return OpenPromo(app, chest.index);
        case GachaType::DAILYGIFT:
            return OpenGift(app, chest.index == 1);
        case GachaType::GEM:
            return OpenGemCase(app, chest);
        case GachaType::GUILD_DAILY:
            return OpenGuildGift(app, chest.index == 1, chest.guildId);
        default:
            return []() -> DrawTask { co_return std::nullopt; }();
    }
}

DrawTask OpenChest(App& app, ChestToOpen chest) {
    return RunDetached(app.loop, app.Get<Account>(), SendOpenRequest(app, chest));
}
