#include "game/account/requests/EquipmentRequests.h"
#include "game/account/requests/StoreRequests.h"
#include "game/data/EquipmentRows.h"
#include "game/data/GemSlots.h"
#include "game/data/Loadouts.h"
#include "game/data/Progress.h"
#include "game/data/Suits.h"
#include "game/store/Chests.h"
#include "game/store/Prices.h"
#include "server/ChestDraw.h"
#include "tests/server/World.h"

static void MakeRich(TestPlayer& player) {
    player.EditRecord([](PlayerRecord& record) {
        StructMe& me = record.me;
        me.profile.star = me.profile.moon = 1'000'000;
        me.dream.moonChest0 = 25;
        me.dream.taskCount = 100;
        me.dream.gemChest = 20;
        // More copies of an item raise its level. Copies beyond the highest level are refunded.
        for (const LookItem& item : LegendSuits()[0].Items())
            me.item.push_back({item.id, 5'000, item.typeItem});
    });
}

// The account as a client calculates it from the responses, without loading it again.
struct ClientAccount {
    StructMe me;

    void AddItems(const std::vector<ItemRaw>& drawnItems) {
        for (const ItemRaw& item : drawnItems) {
            StructItem* owned = GetItemFromRawData(me.item, item.itemId, item.type);
            if (!owned) owned = &me.item.emplace_back(StructItem{item.itemId, 0, item.type});
            owned->count += item.count;
            me.profile.star += item.star;
            me.profile.moon += item.moon;
        }
    }

    void ApplyChestResult(const StoreDex& draw) {
        AddItems(draw.item);
        me.dream.legendCount = draw.legendCount;
        me.dream.wishCount = draw.wishCount;
    }
};

static void BuyRandomly(TestPlayer& player, ClientAccount& expected, RandomSource& random) {
    StructMe& me = expected.me;
    const auto pick = [&](int end) { return RandomBelow(end, random); };
    const int purchaseType = pick(5), index = pick(7);
    if (purchaseType == 0) {
        const bool allOpen = pick(2);
        const auto draw = player.TrySend(BuyRequest{.index = index, .allOpen = allOpen}).data;
        if (!draw) return;
        if (index == 6)
            me.dream.taskCount -=
                winsPerChest * CountOpenableWinChests(me.dream.taskCount, allOpen);
        me.profile.star -= StoreCost(index, TypeStore::STARDREAM);
        expected.ApplyChestResult(*draw);
    } else if (purchaseType == 1) {
        const bool isOneTime = pick(2);
        const MoonChestPrice price = GetMoonChestPrice(isOneTime, me.dream.moonChest0);
        expected.ApplyChestResult(player.SendRequest(GachaMoonChestRequest{isOneTime}));
        me.profile.moon -= price.moon;
        me.dream.moonChest0 -= price.tickets;
    } else if (purchaseType == 2) {
        const auto gems = player.TrySend(BuyGemCaseRequest{.index = index % 4}).data;
        if (!gems) return;
        if (index % 4 == 3)
            --me.dream.gemChest;
        else
            (index % 4 ? me.profile.moon : me.profile.star) -=
                StoreCost(index % 4, TypeStore::GEMCASE);
        for (const GemItem& gem : gems->gems)
            for (int scheme = ItemSchemeMin; scheme <= ItemSchemeMax; ++scheme)
                AddCountByScheme(me.gems, gem.gemId, scheme, gem.count);
    } else if (purchaseType == 3) {
        const StructPromo& offer = me.promoList[index % 3];
        const BuyPromoRequest request{offer.idReceipt, offer.itemId, std::int32_t(offer.type)};
        if (!player.GetRefusal(request).empty()) return;
        me.profile.moon -= StoreCost(index % 3, TypeStore::PROMO);
        me.promoList[index % 3].hasPurchased = 1;
        expected.AddItems({{offer.itemId, 1, offer.type}});
    } else {
        const StructProfile newProfile = player.SendRequest(BuyStarRequest{index % 3}).profile;
        me.profile.moon -= StoreCost(index % 3, TypeStore::STAR);
        me.profile.star += StoreGain(index % 3);
        CHECK(newProfile.star == me.profile.star);
    }
}

static void ChangeEquipment(TestPlayer& player, ClientAccount& expected, RandomSource& random) {
    StructMe& me = expected.me;
    const auto pick = [&](std::size_t end) { return RandomBelow(static_cast<int>(end), random); };
    StructItem& item = me.item[pick(me.item.size())];
    const auto type = static_cast<std::int32_t>(item.type);
    const int scheme = 1 + pick(4);
    std::vector<std::int32_t>& gemSlots = GetGemsByScheme(item, scheme);
    if (player.GetRefusal(EquipRequest{item.itemId, type, 2, scheme}).empty())
        Equip(me.item, scheme, item.itemId, item.type);
    if (!item.isUnlockSlot && player.GetRefusal(GemSlotsUnlockRequest{item.itemId, type}).empty()) {
        const LookMeta& row = *ShippedTables().GetLook(item.itemId, item.type);
        const Price price = GetGemSlotUnlockPrice(row.quality);
        (price.type == MoneyType::Moon ? me.profile.moon : me.profile.star) -= price.amount;
        item.isUnlockSlot = true;
    }
    if (me.gems.empty()) return;
    const std::int32_t gem = me.gems[pick(me.gems.size())].gemId;
    if (player.GetRefusal(AttachOrReplaceGemRequest{item.itemId, type, gem, scheme}).empty()) {
        AddCountByScheme(me.gems, gem, scheme, -unitsPerGem);
        AddGem(gemSlots, gem);
    }
    if (gemSlots.empty()) return;
    const int gemSlot = pick(gemSlots.size());
    const std::int32_t oldGem = gemSlots[gemSlot];
    if (player
            .GetRefusal(AttachOrReplaceGemRequest{item.itemId, type, gem, scheme, gemSlot, oldGem})
            .empty()) {
        AddCountByScheme(me.gems, gem, scheme, -unitsPerGem);
        AddCountByScheme(me.gems, oldGem, scheme, unitsPerGem);
        ReplaceGem(gemSlots, gemSlot, gem);
    }
    if (player.GetRefusal(UnInlayGemRequest{item.itemId, type, gemSlots[gemSlot], gemSlot, scheme})
            .empty()) {
        AddCountByScheme(me.gems, gemSlots[gemSlot], scheme, unitsPerGem);
        RemoveGem(gemSlots, gemSlot);
    }
}

TEST_CASE(
    "after random purchases and changes, the client and the server have the same account data") {
    World world;
    TestPlayer ann(world, "ann");
    MakeRich(ann);
    ClientAccount expected{ann.GetAccount()};
    RandomSource random(1);
    for (int step = 0; step < 500; ++step, world.server.MoveClock(10)) {
        BuyRandomly(ann, expected, random);
        ChangeEquipment(ann, expected, random);
    }
    const StructMe serverAccount = ann.GetAccount();
    const StructMe& me = expected.me;
    CHECK(records::ToJson(serverAccount.profile) == records::ToJson(me.profile));
    CHECK(records::ToJson(serverAccount.item) == records::ToJson(me.item));
    CHECK(records::ToJson(serverAccount.gems) == records::ToJson(me.gems));
    CHECK(records::ToJson(serverAccount.promoList) == records::ToJson(me.promoList));
    CHECK(serverAccount.dream.moonChest0 == me.dream.moonChest0);
    CHECK(serverAccount.dream.taskCount == me.dream.taskCount);
    CHECK(serverAccount.dream.gemChest == me.dream.gemChest);
    CHECK(serverAccount.dream.legendCount == me.dream.legendCount);
}

TEST_CASE("moon chests contain what the store promises") {
    World world;
    TestPlayer ann(world, "ann");
    ann.EditRecord([](PlayerRecord& record) { record.me.dream.moonChest0 = 5000; });
    CHECK(ann.GetRefusal(UpdateWishSuitIdRequest{7}) == "NoValidSuitId");
    CHECK(ann.GetRefusal(UpdateWishSuitIdRequest{3}) == "");
    const Suit& wishSuit = LegendSuits()[2];
    int legendary = 0, sinceLegend = 0, sinceWish = 0;
    // The client's counters of chests since the last legendary item, and since the last wished one.
    StructDream shownCounters{.wishSuitId = 3};
    for (int i = 0; i < maxMoonChestsPerDay; ++i, world.server.MoveClock(1)) {
        const int toLegend = GetMoonChestsUntilLegendItem(shownCounters),
                  toWish = GetMoonChestsUntilWishedItem(shownCounters);
        const StoreDex draw = ann.SendRequest(GachaMoonChestRequest{});
        const ItemRaw& item = draw.item.at(0);
        const int quality = ShippedTables().GetLook(item.itemId, item.type)->quality;
        REQUIRE(draw.item.size() == 1);
        REQUIRE(quality >= 3);
        legendary += quality == 4;
        sinceLegend = quality == 4 ? 0 : sinceLegend + 1;
        sinceWish =
            wishSuit.Contains({.id = item.itemId, .typeItem = item.type}) ? 0 : sinceWish + 1;
        REQUIRE(draw.legendCount == sinceLegend);
        REQUIRE(draw.wishCount == sinceWish);
        REQUIRE((toLegend > 1 || quality == 4));
        REQUIRE((toWish > 1 || sinceWish == 0));
        shownCounters.legendCount = draw.legendCount;
        shownCounters.wishCount = draw.wishCount;
    }
    CHECK(100.0 * legendary / maxMoonChestsPerDay ==
          doctest::Approx(GetAverageLegendItemPercent()).epsilon(0.15));
    CHECK(ann.GetRefusal(GachaMoonChestRequest{}) == "ExceedTheLimit");
}

TEST_CASE("items from star chests are as rare as the store promises") {
    World world;
    TestPlayer ann(world, "ann");
    PlayerRecord& player = *world.server.players.FindForUpdate(ann.id);
    constexpr int pieces = 10'000;
    ChestDraw draw(world.server, player);
    draw.OpenStarChest(pieces);
    int countByQuality[5] = {};
    for (const ItemRaw& item : draw.FinishChestDraw().item) {
        countByQuality[ShippedTables().GetLook(item.itemId, item.type)->quality] += item.count;
        // Star chests only contain this ring from level 14 on.
        CHECK((item.itemId != 13 || item.type != ItemType::RING));
    }
    CHECK(countByQuality[2] == doctest::Approx(pieces * rarePercent / 100).epsilon(0.08));
    CHECK(countByQuality[3] == pieces * GetEpicItemPercent(1) / 100);
    CHECK(countByQuality[4] == 0);
}

TEST_CASE("a refused request does not change the account") {
    World world;
    TestPlayer ann(world, "ann");
    ann.EditRecord(
        [](PlayerRecord& record) { record.me.profile.star = record.me.profile.moon = 7; });
    const StructPromo offer = ann.GetAccount().promoList[0];
    const std::string before = records::ToJson(ann.GetAccount());
    CHECK(ann.GetRefusal(BuyRequest{.index = 1}) == "NoEnoughStar");
    CHECK(ann.GetRefusal(BuyRequest{.index = 6}) == "NoEnoughWins");
    CHECK(ann.GetRefusal(BuyRequest{.index = 7}) == "NoValidIndex");
    CHECK(ann.GetRefusal(GachaMoonChestRequest{}) == "NoEnoughMoon");
    CHECK(ann.GetRefusal(BuyPromoRequest{offer.idReceipt, offer.itemId,
                                         std::int32_t(offer.type)}) == "NoValidMoon");
    CHECK(ann.GetRefusal(BuyPromoRequest{offer.idReceipt, offer.itemId + 1}) == "NoValidIDReceipt");
    CHECK(ann.GetRefusal(BuyGemCaseRequest{.index = 1}) == "NoEnoughMoon");
    CHECK(ann.GetRefusal(BuyStarRequest{-1}) == "NoValidIndex");
    CHECK(ann.GetRefusal(GemSlotsUnlockRequest{1, 1}) == "NoEnoughStar");
    CHECK(records::ToJson(ann.GetAccount()) == before);
}
