#include "game/store/OpenChest.h"

#include "game/data/GemPlaces.h"
#include "game/data/Gems.h"
#include "game/data/Loadouts.h"
#include "game/data/UserData.h"
#include "game/guild/Changes.h"
#include "game/store/Changes.h"
#include "game/store/Chests.h"
#include "game/store/UnseenPieces.h"

using Draws = Task<std::optional<GachaResult>>;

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

// Counted from what the player had before: after a lost answer the account may lack the draw.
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

// The last of the words are for all other refusals.
static void TellWhyNot(const App& app, const std::string& refusal,
                       const std::vector<Wording>& words) {
    const auto matching = std::ranges::find(words, refusal, &Wording::refusal);
    const Wording& chosen = matching == words.end() ? words.back() : *matching;
    auto* screen = app.Find<PlayerScreen>();
    if (!screen) return;
    chosen.isAlert ? screen->Alert(chosen.text) : screen->Toast(chosen.text);
}

// `offered` is what it brings where the answer does not say. Whatever has come out is kept until it
// is seen, though the screen that asked may be gone, or nobody has answered in time.
template <class Request>
static Draws Drawn(App& app, Request ask, std::vector<Wording> words,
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
        AddUnseen(app, result.listDelta);
        return result;
    };
    const Outcome<Answer> outcome = co_await app.Get<Account>().Do(ask, take);
    if (!data.IsSignedIn(player)) co_return std::nullopt;
    if (outcome) {
        GachaResult result = take(outcome.data);
        if (!result.listDelta.empty()) co_return result;
    }
    TellWhyNot(app, outcome.message, words);
    co_return std::nullopt;
}

// Home's chests for wins and the store's, each of which opens once a day.
static Draws OpenStarChest(App& app, const ChestToOpen& chest) {
    constexpr int giftOfSeven = 7;
    if (chest.index == giftOfSeven)
        return Drawn(app, ClaimStarGiftOfSevenRequest{},
                     {{"HasReceived", "已经领过了……"},
                      {"NoEnoughWins", noWins},
                      {"", "开启失败，网络连接坏了……"}});
    return Drawn(app, BuyRequest{int(GachaType::STARCHEST), chest.index, chest.allOpen},
                 {{"HasPaid", "已经买过了……"},
                  {"NoEnoughStar", noStar},
                  {"NoEnoughWins", noWins},
                  {"", notBought}});
}

static Draws OpenMoonChest(App& app, bool isOneTime) {
    return Drawn(app, GachaMoonChestRequest{isOneTime},
                 {{"ExceedTheLimit", mostMoonChests, true},
                  {"HasPaid", "已经买过了……"},
                  {"NoEnoughMoon", noMoon},
                  {"", notBought}});
}

static Draws OpenPromo(App& app, int receipt) {
    ItemRaw piece{.count = 1};
    for (const StructPromo& offer : app.Get<Data>().account.Get().promoList)
        if (offer.idReceipt == receipt) piece = {offer.itemId, 1, offer.type};
    return Drawn(app, BuyPromoRequest{receipt, piece.itemId, std::int32_t(piece.type)},
                 {{"NoValidIDReceipt", "限时促销结束了……"},
                  {"NoValidMoon", noMoon},
                  {"HasBought", "已经买过了……"},
                  {"AlreadyMax", "已经满级啦！"},
                  {"", notBought}},
                 {piece});
}

static Draws OpenGift(App& app, bool isFree) {
    const std::vector<Wording> words{
        {"SeasonCardExpired", "季卡过期了……"}, {"HasReceived", "已经领过了……"}, {"", notClaimed}};
    return isFree ? Drawn(app, GiftFreeRequest{}, words) : Drawn(app, GiftPaidRequest{}, words);
}

static Draws OpenGuildGift(App& app, bool isFree, int guildId) {
    const std::vector<Wording> words{{"UserNotInThisGuild", "你不在这个公会里……"},
                                     {"GuildNotFound", "公会不存在……"},
                                     {"GuildMonthlyCardExpired", "公会月卡过期了……"},
                                     {"GuildGiftAlreadyClaimedToday", "已经领过了……"},
                                     {"GuildGiftNotAvailableForNewMembers", "新成员第二天才能领……"},
                                     {"", notClaimed}};
    return isFree ? Drawn(app, GuildGiftFreeRequest{guildId}, words)
                  : Drawn(app, GuildGiftPaidRequest{guildId}, words);
}

static Draws OpenGemCase(App& app, const ChestToOpen& chest) {
    return Drawn(app, BuyGemCaseRequest{chest.index, chest.allOpen},
                 {{"ExceedTheLimit", mostGemCases},
                  {"NoEnoughStar", noStar},
                  {"NoEnoughMoon", noMoon},
                  {"NoEnoughWins", noWins},
                  {"", notBought}});
}

static Draws Choose(App& app, const ChestToOpen& chest) {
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
            return []() -> Draws { co_return std::nullopt; }();
    }
}

Draws OpenChest(App& app, ChestToOpen chest) {
    return Entrust(app.loop, app.Get<Account>(), Choose(app, chest));
}
