#include "game/account/requests/EquipmentRequests.h"
#include "game/account/requests/StoreRequests.h"
#include "game/data/GemSlots.h"
#include "game/data/Loadouts.h"
#include "game/data/Progress.h"
#include "game/data/Suits.h"
#include "game/store/Chests.h"
#include "game/store/Prices.h"
#include "server/ChestDraw.h"
#include "tests/server/World.h"

static void MakeRich(TestPlayer& player) {
    player.Edit([](PlayerRecord& record) {
        StructMe& me = record.me;
        me.profile.star = me.profile.moon = 1'000'000;
        me.dream.moonChest0 = 25;
        me.dream.taskCount = 100;
        me.dream.gemChest = 20;
        // Copies beyond the number for the highest level are refunded.
        for (const LookItem& piece : LegendSuits()[0].Items())
            me.item.push_back({piece.id, 5'000, piece.typeItem});
    });
}

// The account as a client calculates it: clients apply each response and never load the account
// again.
struct Reckoning {
    StructMe me;

    void Take(const std::vector<ItemRaw>& drawn) {
        for (const ItemRaw& piece : drawn) {
            StructItem* owned = GetItemFromRawData(me.item, piece.itemId, piece.type);
            if (!owned) owned = &me.item.emplace_back(StructItem{piece.itemId, 0, piece.type});
            owned->count += piece.count;
            me.profile.star += piece.star;
            me.profile.moon += piece.moon;
        }
    }

    void Take(const StoreDex& draw) {
        Take(draw.item);
        me.dream.legendCount = draw.legendCount;
        me.dream.wishCount = draw.wishCount;
    }
};

static void BuyAnything(TestPlayer& player, Reckoning& reckoned, RandomSource& chance) {
    StructMe& me = reckoned.me;
    const auto pick = [&](int end) { return RandomBelow(end, chance); };
    const int kind = pick(5), index = pick(7);
    if (kind == 0) {
        const bool allOpen = pick(2);
        const auto draw = player.Ask(BuyRequest{.index = index, .allOpen = allOpen}).data;
        if (!draw) return;
        if (index == 6)
            me.dream.taskCount -= winsForChest * ChestsForWins(me.dream.taskCount, allOpen);
        me.profile.star -= StoreCost(index, TypeStore::STARDREAM);
        reckoned.Take(*draw);
    } else if (kind == 1) {
        const bool isOneTime = pick(2);
        const MoonChestPrice price = GetMoonChestPrice(isOneTime, me.dream.moonChest0);
        reckoned.Take(player.Get(GachaMoonChestRequest{isOneTime}));
        me.profile.moon -= price.moon;
        me.dream.moonChest0 -= price.tickets;
    } else if (kind == 2) {
        const auto gems = player.Ask(BuyGemCaseRequest{.index = index % 4}).data;
        if (!gems) return;
        if (index % 4 == 3)
            --me.dream.gemChest;
        else
            (index % 4 ? me.profile.moon : me.profile.star) -=
                StoreCost(index % 4, TypeStore::GEMCASE);
        for (const GemItem& gem : gems->gems)
            for (int scheme = ItemSchemeMin; scheme <= ItemSchemeMax; ++scheme)
                AddCountByScheme(me.gems, gem.gemId, scheme, gem.count);
    } else if (kind == 3) {
        const StructPromo& offer = me.promoList[index % 3];
        const BuyPromoRequest ask{offer.idReceipt, offer.itemId, std::int32_t(offer.type)};
        if (!player.Refusal(ask).empty()) return;
        me.profile.moon -= StoreCost(index % 3, TypeStore::PROMO);
        me.promoList[index % 3].hasPurchased = 1;
        reckoned.Take({{offer.itemId, 1, offer.type}});
    } else {
        const StructProfile now = player.Get(BuyStarRequest{index % 3}).profile;
        me.profile.moon -= StoreCost(index % 3, TypeStore::STAR);
        me.profile.star += StoreGain(index % 3);
        CHECK(now.star == me.profile.star);
    }
}

static void ChangeEquipment(TestPlayer& player, Reckoning& reckoned, RandomSource& chance) {
    StructMe& me = reckoned.me;
    const auto pick = [&](std::size_t end) { return RandomBelow(static_cast<int>(end), chance); };
    StructItem& item = me.item[pick(me.item.size())];
    const auto type = static_cast<std::int32_t>(item.type);
    const int scheme = 1 + pick(4);
    std::vector<std::int32_t>& places = GetGemsByScheme(item, scheme);
    if (player.Refusal(EquipRequest{item.itemId, type, 2, scheme}).empty())
        Equip(me.item, scheme, item.itemId, item.type);
    if (!item.isUnlockSlot && player.Refusal(GemSlotsUnlockRequest{item.itemId, type}).empty()) {
        const LookMeta& row = *ShippedTables().GetLook(item.itemId, item.type);
        const Price price = GetGemSlotUnlockPrice(row.quality);
        (price.type == MoneyType::Moon ? me.profile.moon : me.profile.star) -= price.amount;
        item.isUnlockSlot = true;
    }
    if (me.gems.empty()) return;
    const std::int32_t gem = me.gems[pick(me.gems.size())].gemId;
    if (player.Refusal(AttachOrReplaceGemRequest{item.itemId, type, gem, scheme}).empty()) {
        AddCountByScheme(me.gems, gem, scheme, -unitsPerGem);
        AddGem(places, gem);
    }
    if (places.empty()) return;
    const int place = pick(places.size());
    const std::int32_t old = places[place];
    if (player.Refusal(AttachOrReplaceGemRequest{item.itemId, type, gem, scheme, place, old})
            .empty()) {
        AddCountByScheme(me.gems, gem, scheme, -unitsPerGem);
        AddCountByScheme(me.gems, old, scheme, unitsPerGem);
        ReplaceGem(places, place, gem);
    }
    if (player.Refusal(UnInlayGemRequest{item.itemId, type, places[place], place, scheme})
            .empty()) {
        AddCountByScheme(me.gems, places[place], scheme, unitsPerGem);
        RemoveGem(places, place);
    }
}

TEST_CASE("after any purchases and changes, client and server have the same account") {
    World world;
    TestPlayer ann(world, "ann");
    MakeRich(ann);
    Reckoning reckoned{ann.Me()};
    RandomSource chance(1);
    for (int step = 0; step < 500; ++step, world.server.MoveClock(10)) {
        BuyAnything(ann, reckoned, chance);
        ChangeEquipment(ann, reckoned, chance);
    }
    const StructMe kept = ann.Me();
    const StructMe& me = reckoned.me;
    CHECK(records::ToJson(kept.profile) == records::ToJson(me.profile));
    CHECK(records::ToJson(kept.item) == records::ToJson(me.item));
    CHECK(records::ToJson(kept.gems) == records::ToJson(me.gems));
    CHECK(records::ToJson(kept.promoList) == records::ToJson(me.promoList));
    CHECK(kept.dream.moonChest0 == me.dream.moonChest0);
    CHECK(kept.dream.taskCount == me.dream.taskCount);
    CHECK(kept.dream.gemChest == me.dream.gemChest);
    CHECK(kept.dream.legendCount == me.dream.legendCount);
}

TEST_CASE("moon chests contain what the store promises") {
    World world;
    TestPlayer ann(world, "ann");
    ann.Edit([](PlayerRecord& record) { record.me.dream.moonChest0 = 5000; });
    CHECK(ann.Refusal(UpdateWishSuitIdRequest{7}) == "NoValidSuitId");
    CHECK(ann.Refusal(UpdateWishSuitIdRequest{3}) == "");
    const Suit& wish = LegendSuits()[2];
    int legendary = 0, sinceLegend = 0, sinceWish = 0;
    StructDream told{.wishSuitId = 3};  // the counters from which the store shows the chances
    for (int i = 0; i < moonChestsEachDay; ++i, world.server.MoveClock(1)) {
        const int toLegend = ChestsToLegend(told), toWish = ChestsToWish(told);
        const StoreDex draw = ann.Get(GachaMoonChestRequest{});
        const ItemRaw& piece = draw.item.at(0);
        const int quality = ShippedTables().GetLook(piece.itemId, piece.type)->quality;
        REQUIRE(draw.item.size() == 1);
        REQUIRE(quality >= 3);
        legendary += quality == 4;
        sinceLegend = quality == 4 ? 0 : sinceLegend + 1;
        sinceWish = wish.Has({.id = piece.itemId, .typeItem = piece.type}) ? 0 : sinceWish + 1;
        REQUIRE(draw.legendCount == sinceLegend);
        REQUIRE(draw.wishCount == sinceWish);
        REQUIRE((toLegend > 1 || quality == 4));
        REQUIRE((toWish > 1 || sinceWish == 0));
        told.legendCount = draw.legendCount;
        told.wishCount = draw.wishCount;
    }
    CHECK(100.0 * legendary / moonChestsEachDay == doctest::Approx(LegendPercent()).epsilon(0.15));
    CHECK(ann.Refusal(GachaMoonChestRequest{}) == "ExceedTheLimit");
}

TEST_CASE("items from star chests are as rare as the store promises") {
    World world;
    TestPlayer ann(world, "ann");
    PlayerRecord& player = *world.server.players.FindForUpdate(ann.id);
    constexpr int pieces = 10'000;
    ChestDraw draw(world.server, player);
    draw.StarChest(pieces);
    int drawn[5] = {};
    for (const ItemRaw& piece : draw.Result().item) {
        drawn[ShippedTables().GetLook(piece.itemId, piece.type)->quality] += piece.count;
        // This ring is only available from level 14 on.
        CHECK((piece.itemId != 13 || piece.type != ItemType::RING));
    }
    CHECK(drawn[2] == doctest::Approx(pieces * rarePercent / 100).epsilon(0.08));
    CHECK(drawn[3] == pieces * EpicPercent(1) / 100);
    CHECK(drawn[4] == 0);
}

TEST_CASE("a refused request does not change the account") {
    World world;
    TestPlayer ann(world, "ann");
    ann.Edit([](PlayerRecord& record) { record.me.profile.star = record.me.profile.moon = 7; });
    const StructPromo offer = ann.Me().promoList[0];
    const std::string before = records::ToJson(ann.Me());
    CHECK(ann.Refusal(BuyRequest{.index = 1}) == "NoEnoughStar");
    CHECK(ann.Refusal(BuyRequest{.index = 6}) == "NoEnoughWins");
    CHECK(ann.Refusal(BuyRequest{.index = 7}) == "NoValidIndex");
    CHECK(ann.Refusal(GachaMoonChestRequest{}) == "NoEnoughMoon");
    CHECK(ann.Refusal(BuyPromoRequest{offer.idReceipt, offer.itemId, std::int32_t(offer.type)}) ==
          "NoValidMoon");
    CHECK(ann.Refusal(BuyPromoRequest{offer.idReceipt, offer.itemId + 1}) == "NoValidIDReceipt");
    CHECK(ann.Refusal(BuyGemCaseRequest{.index = 1}) == "NoEnoughMoon");
    CHECK(ann.Refusal(BuyStarRequest{-1}) == "NoValidIndex");
    CHECK(ann.Refusal(GemSlotsUnlockRequest{1, 1}) == "NoEnoughStar");
    CHECK(records::ToJson(ann.Me()) == before);
}
