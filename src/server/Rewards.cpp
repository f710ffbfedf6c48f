// What players earn on their way: by level, by ranked battles, by money spent, and at festivals.
#include "game/account/requests/RankedRequests.h"
#include "game/account/requests/StoreRequests.h"
#include "game/data/Gain.h"
#include "game/data/Loadouts.h"
#include "game/data/PlayerLevel.h"
#include "game/data/Suits.h"
#include "game/store/Chests.h"
#include "game/store/Recharge.h"
#include "server/Areas.h"
#include "server/Draws.h"

// The first question of a player who has come home.
static Reply<TaskData> RewardLimit(GameServer&, PlayerRecord& me, const RewardLimitRequest&) {
    me.lastRun = {};
    return TaskData{me.me.dream.taskCount, me.CanWinRewards()};
}

// Both tracks: a row opens at a number (a level, or battles fought), and claiming one claims all
// below it.
enum Track { Free, Paid };

template <class Row>
static int MoonUpTo(const std::vector<Row>& rows, std::int32_t Row::*opens, int from, int to,
                    Track track) {
    int moon = 0;
    for (const Row& row : rows) {
        const bool isMoon =
            (track == Paid ? row.specialType : row.generalType) == LevelRewardType::Moon;
        if (isMoon && row.*opens > from && row.*opens <= to)
            moon += track == Paid ? row.specialAmount : row.generalAmount;
    }
    return moon;
}

struct Claim {
    int to, reached;
    Track track;
};

// Nothing when it cannot be claimed; `claimed` is how far the track was claimed before.
template <class Row>
static std::optional<BasicClass> ClaimMoon(PlayerRecord& me, const std::vector<Row>& rows,
                                           std::int32_t Row::*opens, const Claim& claim,
                                           std::int32_t& claimed) {
    const bool isRow = std::ranges::count(rows, claim.to, opens) > 0;
    if (!isRow || claim.to > claim.reached || claimed >= claim.to) return {};
    const int moon = MoonUpTo(rows, opens, claimed, claim.to, claim.track);
    claimed = claim.to;
    Gain(me.me.profile.moon, moon);
    return BasicClass{std::to_string(moon)};
}

static Reply<BasicClass> GetLevelMoonReward(GameServer& server, PlayerRecord& me,
                                            const GetLevelMoonRewardRequest& ask) {
    StructLevelReward& reward = me.me.levelReward;
    const int level = GetLevel(server.tables, me.me.profile.medal).level;
    if (ask.type == Paid && !reward.unlockedPaid) return Refusal{"HasNotUnlockedPaid"};
    const auto moon = ClaimMoon(me, server.tables.GetLevelRewards(), &LevelRewardMeta::level,
                                {ask.level, level, ask.type == Paid ? Paid : Free},
                                ask.type == Paid ? reward.paid : reward.free);
    if (!moon) return Refusal{"LevelHasReceived"};
    return *moon;
}

static Reply<BasicClass> GetSeasonalRankMoonReward(GameServer& server, PlayerRecord& me,
                                                   const GetSeasonalRankMoonRewardRequest& ask) {
    SeasonalRankStatus& season = me.seasonalRank;
    if (ask.type == Paid && !season.unlockedPaid) return Refusal{"HasNotUnlockedPaid"};
    const auto moon =
        ClaimMoon(me, server.tables.GetSeasonalRankRewards(), &SeasonalRankRewardMeta::battle,
                  {ask.battle, season.battleTotal, ask.type == Paid ? Paid : Free},
                  ask.type == Paid ? season.paid : season.free);
    if (!moon) return Refusal{"BattleHasReceived"};
    return *moon;
}

// A legendary piece of the player's choice, of a suit. The key of a refusal, or "" when given.
static std::string_view GiveLegend(GameServer& server, PlayerRecord& me, std::int32_t id,
                                   std::int32_t type) {
    const LookItem piece{.id = id, .typeItem = ItemType(type)};
    const bool isOffered = std::ranges::any_of(LegendSuits(), [&](const Suit& suit) {
        return std::ranges::count(suit.Items(), piece) > 0;
    });
    if (!isOffered) return "NoValidItem";
    const LookMeta& row = *server.tables.GetLook(id, piece.typeItem);
    if (HasFullyGrown(server.tables, me.me.item, id, piece.typeItem)) return "AlreadyMax";
    Draw(server, me).Give({id, piece.typeItem, row.quality});
    return "";
}

static Reply<BasicClass> ReceiveLegendOfLevel(GameServer& server, PlayerRecord& me,
                                              const LevelRewardReceiveRequest& ask) {
    StructLevelReward& reward = me.me.levelReward;
    std::int32_t* received = ask.level == 5    ? &reward.legend5
                             : ask.level == 15 ? &reward.legend15
                             : ask.level == 25 ? &reward.legend25
                                               : nullptr;
    if (!reward.unlockedPaid) return Refusal{"HasNotUnlockedPaid"};
    if (!received || *received) return Refusal{"LevelHasReceived"};
    if (GetLevel(server.tables, me.me.profile.medal).level < ask.level)
        return Refusal{"NoEnoughLevel"};
    const std::string_view refusal = GiveLegend(server, me, ask.itemId, ask.itemType);
    if (!refusal.empty()) return Refusal{refusal};
    *received = 1;
    return BasicClass{"1"};
}

static Reply<BasicClass> ReceiveLegendOfSeason(GameServer& server, PlayerRecord& me,
                                               const SeasonalRankRewardReceiveRequest& ask) {
    constexpr int battles = 5;
    SeasonalRankStatus& season = me.seasonalRank;
    if (!season.unlockedPaid) return Refusal{"HasNotUnlockedPaid"};
    if (ask.battle != battles || season.legend5) return Refusal{"BattleHasReceived"};
    if (season.battleTotal < battles) return Refusal{"NoEnoughBattle"};
    const std::string_view refusal = GiveLegend(server, me, ask.itemId, ask.itemType);
    if (!refusal.empty()) return Refusal{refusal};
    season.legend5 = 1;
    return BasicClass{"1"};
}

static Reply<BasicClass> ReceiveLegendOfRecharge(GameServer& server, PlayerRecord& me,
                                                 const RechargeReceiveRequest& ask) {
    StructRecharge& recharge = me.me.recharge;
    const int next = NextRecharge(recharge.received);
    if (next == 0 || recharge.total < next) return Refusal{"NoEnoughCumulativeRecharge"};
    const std::string_view refusal = GiveLegend(server, me, ask.item, ask.type);
    if (!refusal.empty()) return Refusal{refusal};
    recharge.received = next;
    return BasicClass{std::to_string(next)};
}

static Reply<PromotionItemRewardResponse> PickupPromotionItem(
    GameServer& server, PlayerRecord& me, const PickupPromotionItemRequest& ask) {
    constexpr int freeTickets = 3;
    PromotionActivity& festival = me.me.promotionActivity;
    const auto item = std::ranges::find(festival.promotions, ask.itemId, &PromotionItem::id);
    if (festival.id != ask.activityId || item == festival.promotions.end())
        return Refusal{"NoValidPromotion"};
    if (item->hasPurchased) return Refusal{"HasReceived"};
    PromotionItemReward reward;
    switch (item->type) {
        case PromotionType::PromotionTypeAchievement:
            break;  // the client then has it verified
        case PromotionType::PromotionFreeMoonChest:
            reward.moonChest = freeTickets;
            break;
        case PromotionType::PromotionSpecifiedLookItem: {
            const LookMeta& piece = *server.tables.GetLook(item->itemId, item->itemType);
            Draw(server, me).Give({piece.id, item->itemType, piece.quality});
            break;
        }
        default:
            return Refusal{"NoValidPromotion"};
    }
    item->hasPurchased = 1;
    me.me.dream.moonChest0 += reward.moonChest;
    return PromotionItemRewardResponse{reward};
}

static constexpr Endpoint endpoints[] = {
    on<RewardLimit>,          on<GetLevelMoonReward>,    on<GetSeasonalRankMoonReward>,
    on<ReceiveLegendOfLevel>, on<ReceiveLegendOfSeason>, on<ReceiveLegendOfRecharge>,
    on<PickupPromotionItem>,
};

std::span<const Endpoint> RewardEndpoints() { return endpoints; }
