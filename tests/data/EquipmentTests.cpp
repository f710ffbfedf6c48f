#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "game/battle/fighters/Bonuses.h"
#include "game/battle/fighters/PlayerAttributes.h"
#include "game/data/EnemyRows.h"
#include "game/data/EquipmentRows.h"
#include "game/data/Gems.h"
#include "game/data/Loadouts.h"
#include "game/data/Looks.h"
#include "game/data/StructItem.h"
#include "game/data/StructUser.h"
#include "game/data/Suits.h"
#include "game/data/Tables.h"

TEST_CASE("an item's level depends on its number of copies") {
    const struct {
        int quality, count, level, collectedCopies, maxCount;
    } cases[] = {
        {1, 1, 1, 0, 2},      {1, 3, 2, 0, 4},   {1, 4192, 29, 199, 200}, {1, 4193, 30, 200, 200},
        {2, 100, 10, 17, 20}, {3, 0, 5, 0, 2},   {3, 443, 30, 25, 25},    {4, 1, 7, 0, 2},
        {4, -5, 7, 0, 2},     {4, 47, 30, 2, 2}, {4, 99, 30, 2, 2},       {0, 5, 0, 0, 0},
        {5, 5, 0, 0, 0},
    };
    for (const auto& expected : cases) {
        CAPTURE(expected.quality);
        CAPTURE(expected.count);
        CHECK(GetLookLevel({.count = expected.count, .quality = expected.quality}) ==
              expected.level);
        const LookLevel shown = CountToLevel(expected.count, expected.quality);
        CHECK(shown.level == expected.level);
        CHECK(shown.collectedCopies == expected.collectedCopies);
        CHECK(shown.maxCount == expected.maxCount);
    }
}

TEST_CASE("item attributes are scaled and added up, and shown with signs and percentages") {
    const GemMeta row{
        .k1 = 2, .k2 = 5, .k3 = 9, .k4 = 101, .v1 = 100, .v2 = -0.1f, .v3 = 2, .v4 = 1};
    AttrsWrapper wrapper(row, 1.5f);
    wrapper.Add(4, 10);
    wrapper.Add(4, 5);
    wrapper.Add(0, 7);
    wrapper.Add(6, 0.1f);
    wrapper.Add(7, 0.5f);  // a seventh attribute is ignored
    const std::pair<int, float> expected[] = {{2, 150}, {5, -0.1f}, {9, 2},
                                              {101, 1}, {4, 15},    {6, 0.1f}};
    for (std::size_t i = 0; i < std::size(expected); ++i) {
        CHECK(wrapper.GetAttributePairs()[i].key == expected[i].first);
        CHECK(wrapper.GetAttributePairs()[i].value == expected[i].second);
    }

    const Tables tables(ResourceFolder());
    const struct {
        int key;
        float value;
        std::string expectedLine;
    } lines[] = {
        {2, 2.5f, "+ 2"},
        {2, 3.5f, "+ 4"},
        {3, 6.25f, "+ 6.3%"},
        {5, 0.033f, "+ 3.3%"},
        {5, 0, "<color=#FF9494>- 0%</color>"},
        {5, -0.1f, "<color=#FF9494>- 10%</color>"},
        {7, 0.1234f, "+ 12.34%"},
        {9, 0.5f, "+ 0.5"},
        {11, 0.05f, "+ 5%"},
        {101, 1,
         "<link=\"" + tables.GetEquip(101).description +
             "\"><sprite=\"attribute\" name=\"k12\"></link>"},
    };
    for (const auto& [key, value, expectedLine] : lines)
        CHECK(GetAttrValueLine(tables, key, value) == expectedLine);
    CHECK(GetAttrKeyLine(tables, 120 - 20) == "<sprite=\"attribute\" name=\"k11\">骑乘云猫");
}

TEST_CASE("the owner of an item sees its empty gem slots, other players see only its gems") {
    const LookItem epic{.quality = 3, .slotUnlock = true, .attachGems = {5}};
    const std::string gem =
        " <link=\"GemId:5,GemIdx:0\"><sprite=\"attribute\" name=\"k25\"></link>";
    const std::string empty = " <link=\"addGem\"><sprite=\"attribute\" name=\"k17\"></link>";
    CHECK(GetGemSpanDesc(epic, true).attributeValues ==
          gem + empty + empty + "\n" + empty + empty + empty);
    CHECK(GetGemsDisplayCount(epic, true) == 6);
    CHECK(GetGemSpanDesc(epic, false).attributeValues == gem);
    CHECK(GetGemsDisplayCount(epic, false) == 1);

    const LookItem locked{.quality = 3};
    CHECK(GetGemSpanDesc(locked, true).attributeValues ==
          "<link=\"unlock\"><sprite=\"attribute\" name=\"k16\"></link>");
    CHECK(GetGemSpanDesc(locked, false).attributeNames.empty());

    const std::pair<int, const char*> counts[] = {
        {99, ""}, {100, "×1"}, {99999, "×999"}, {100000, "999+"}};
    for (const auto& [count, text] : counts) CHECK(GemCntNice(count) == text);
}

// Returns an item of the first legendary suit. Its five items (head, top, bottom, weapon and pet)
// all have the ID 17.
static LookItem MakeLegendaryItem(ItemType type, int count) {
    return {.id = 17, .count = count, .typeItem = type, .quality = 4};
}

TEST_CASE("a suit's level depends on its weakest item, and it is active only when complete") {
    using enum ItemType;
    const Tables tables(ResourceFolder());
    StructUser me;
    // With these numbers of copies, the items have the levels 9, 12, 8, 30 and 11.
    const std::vector<LookItem> items{MakeLegendaryItem(HEAD, 5), MakeLegendaryItem(TOP, 11),
                                      MakeLegendaryItem(BOTTOM, 3), MakeLegendaryItem(WEAPON, 47),
                                      MakeLegendaryItem(PET, 9)};
    const auto state = [&](const std::vector<LookItem>* owned) {
        const SuitState state = GetSuitActiveAndLevel(items[0], me.equipLook, owned);
        return std::pair(state.active, state.level);
    };

    CHECK(state(nullptr) == std::pair(false, 7));
    CHECK(state(&items) == std::pair(false, 8));
    for (const LookItem& item : items) {
        CHECK(!GetSuitInfoOfLooks(tables, me.equipLook).active);
        me.equipLook.Set(static_cast<int>(item.typeItem), item);
    }
    CHECK(state(nullptr) == std::pair(true, 8));
    const SuitInfo info = GetSuitInfoOfLooks(tables, me.equipLook);
    CHECK(info.active);
    CHECK(info.equipId == 200);
    CHECK(info.value1 == tables.GetSuitEquip(200, 8)->value1);
    CHECK(GetSuitEffectAttrSpan(tables, items[0], {true, 8}, true).attributeValues ==
          "<link=\"look_suit_200_8\"><sprite=\"attribute\" name=\"k12\"></link>");

    CHECK(GetSuitActiveAndLevel({.id = 6, .quality = 3}, me.equipLook).level == 0);
}

TEST_CASE("each loadout has its own equipped items and gems") {
    const Tables tables(ResourceFolder());
    std::vector<StructItem> items{
        {.itemId = 1, .type = ItemType::TOP, .position = 1, .positionC = 1, .gems = {3}},
        {.itemId = 17, .type = ItemType::TOP, .position = 8, .positionB = 1, .gemsC = {5, 0}},
        {.itemId = 3, .type = ItemType::HEAD, .position = 0, .positionD = 99},
    };
    const struct {
        int scheme;
        std::vector<int> expectedEquippedIds;  // ids in slots 0 and 1
        std::vector<int> expectedOtherIds;     // ids of the items that are not equipped
    } cases[] = {
        {1, {3, 1}, {17}},       {2, {0, 17}, {1, 3}}, {3, {0, 1}, {17, 3}},
        {4, {0, 0}, {1, 17, 3}}, {0, {3, 1}, {17}},    {5, {3, 1}, {17}},
    };
    for (const auto& [scheme, worn, rest] : cases) {
        CAPTURE(scheme);
        const EquippedAndOtherItems loadout = ItemNormalize(tables, items, scheme);
        for (int slot = 0; slot < 2; ++slot)
            CHECK((loadout.equipLook[slot] ? loadout.equipLook[slot]->id : 0) == worn[slot]);
        std::vector<int> ids;
        for (const LookItem& item : loadout.itemLook) ids.push_back(item.id);
        CHECK(ids == rest);
    }
    CHECK(ItemNormalize(tables, items, 3).itemLook[0].attachGems == std::vector{5, 0});

    // If two items have the same slot, one is equipped and the other stays in the inventory.
    items[1].position = 1;
    const EquippedAndOtherItems sameSlot = ItemNormalize(tables, items, 1);
    CHECK(sameSlot.equipLook[1]->id == 17);
    CHECK(sameSlot.itemLook.size() == 1);

    CHECK(Equip(items, 2, 1, ItemType::TOP));
    CHECK(items[0].positionB == 1);
    CHECK(items[1].positionB == unequippedPosition);
    CHECK(items[1].position == 1);
    CHECK(!Equip(items, 2, 1, ItemType::HEAD));
}

TEST_CASE("a player's attributes in battle are the sum of all equipment") {
    const Tables tables(ResourceFolder());
    StructUser user;
    const Attribute::Values original = GetPlayerAttributes(tables, user);
    const Attribute::Values attributes = Attribute::AddBonus(original, {});
    CHECK(FormatAttributeList(attributes, attributes.HPMax) ==
          "<sprite=\"attribute\" name=\"k1\">生命：1000/1000\n"
          "<sprite=\"attribute\" name=\"k2\">攻击：100\n"
          "<sprite=\"attribute\" name=\"k4\">防御：0（少承伤 0%）\n"
          "<sprite=\"attribute\" name=\"k5\">攻速：1.00\n"
          "<sprite=\"attribute\" name=\"k6\">暴率：20%\n"
          "<sprite=\"attribute\" name=\"k7\">暴伤：200%\n"
          "<sprite=\"attribute\" name=\"k8\">移速：550\n"
          "<sprite=\"attribute\" name=\"k9\">攻距：0\n"
          "<sprite=\"attribute\" name=\"k2\">宠物攻击：60%\n"
          "<sprite=\"attribute\" name=\"k5\">宠物攻速：0.50");

    Attribute::Values sum = original;
    const std::pair<int, float> equipmentValues[] = {
        {1, 250.5f}, {1, 251.5f}, {3, 15}, {4, 25}, {5, -0.1f}, {9, 50}, {10, 3.9f}, {101, 1}};
    for (const auto& [key, value] : equipmentValues) AddValueFromEquip(sum, key, value);
    CHECK(sum.HPMax == 1502);
    CHECK(sum.attackSpeed == 0.9f);
    CHECK(sum.attackRange == 0.5f);
    CHECK(sum.coin == 3);
    const Attribute::Values final = Attribute::AddBonus(sum, {});
    const std::string attributeText = FormatAttributeList(final, final.HPMax);
    CHECK(attributeText.find("防御：25（少承伤 20%）") != attributeText.npos);
    CHECK(attributeText.ends_with("伤害加成：15%"));

    // Epic items become stronger with the player's level, common items do not.
    const LookItem epicItem = FillInQuality(tables, {.id = 6, .typeItem = ItemType::TOP});
    const LookItem commonItem = FillInQuality(tables, {.id = 1, .typeItem = ItemType::TOP});
    const auto health = [&](const LookItem& item, int level) {
        return GetAttrsWrapper(tables, item, level).Get(AttrKey::MaxHp);
    };
    CHECK(health(epicItem, 1) == health(epicItem, 30) * tables.GetGrowth(1).growthPurple);
    CHECK(health(commonItem, 1) == health(commonItem, 30));
}
