/*
 * Scores an item against the one equipped in the same slot and writes the outcome as parallel
 * columns of text. CompareWithEquipped builds the columns line by line, with arrows from
 * FormatChange and amounts from Amount. FindBetterItems uses the same scores to pick one candidate
 * per slot. Both count an empty slot as score 0 and treat an equipped item of an active suit as a
 * special case.
 */
#include "game/equipment/ItemComparison.h"

#include <cmath>
#include <limits>

#include "game/data/LookScore.h"
#include "game/data/Looks.h"
#include "game/data/RichText.h"
#include "game/data/StructUser.h"
#include "game/data/Suits.h"

// The sign of `difference` selects the arrow and the color, so `amount` must come without a sign.
// Zero gives an empty text, and an empty `amount` gives an arrow alone.
static std::string FormatChange(float difference, const std::string& amount) {
    if (difference == 0) return "";
    return difference > 0 ? "<color=#3DB87A>▲ " + amount + "</color>"
                          : "<color=#F07F7F>▼ " + amount + "</color>";
}

// Gives the size of a difference without its sign: -12 is formatted as "+ 12", of which "12"
// remains. Keys from `firstAbilityKey` on have no amount, so their change is an arrow alone.
static std::string Amount(const Tables& tables, std::int32_t key, float difference) {
    if (key >= firstAbilityKey) return "";
    constexpr std::size_t sign = 2;  // length of the "+ " in "+ 12"
    return GetAttrValueLine(tables, key, std::abs(difference)).substr(sign);
}

static int GetScoreOrZero(const Tables& tables, const std::optional<LookItem>& equipped) {
    return equipped ? GetScore(tables, *equipped) : 0;
}

static bool IsInActiveSuit(const std::optional<LookItem>& item, const EquipLook& equippedItems) {
    return item && GetSuitActiveAndLevel(*item, equippedItems).active;
}

ItemComparison CompareWithEquipped(const Tables& tables, const LookItem& item,
                                   const EquipLook& equippedItems, int playerLevel) {
    const std::optional<LookItem>& equipped = equippedItems[int(item.typeItem)];
    const int score = GetScore(tables, item), more = score - GetScoreOrZero(tables, equipped);
    ItemComparison comparison{AttributeIcon(TextIcon::EquipmentScoreGold) + "装备分",
                              std::to_string(score),
                              FormatChange(float(more), std::to_string(std::abs(more)))};
    // Adds to all three columns even when a text is empty. Otherwise the later lines would no
    // longer stand side by side.
    const auto add = [&](const std::string& key, const std::string& value,
                         const std::string& change) {
        comparison.attributeNames += "\n" + key;
        comparison.attributeValues += "\n" + value;
        comparison.attributeChanges += "\n" + change;
    };
    const auto addAttribute = [&](std::int32_t key, const std::string& value, float difference) {
        const std::string amount = Amount(tables, key, difference);
        // A difference can be nonzero and still be displayed as "0" or "0%". It then gets no
        // arrow.
        const bool isVisible = amount != "0" && amount != "0%";
        add(GetAttrKeyLine(tables, key), value, isVisible ? FormatChange(difference, amount) : "");
    };
    // If no item is equipped in this slot, the attributes are shown without differences.
    const AttrsWrapper attributes = GetAttrsWrapper(tables, item, playerLevel);
    const AttrsWrapper equippedAttributes =
        equipped ? GetAttrsWrapper(tables, *equipped, playerLevel) : attributes;
    for (const auto& [key, value] : attributes.GetAttributePairs())
        if (key > 0)
            addAttribute(key, GetAttrValueLine(tables, key, value),
                         value - equippedAttributes.Get(AttrKey(key)));
    // Adds the attributes that only the equipped item has. If it has 30 of one, the line shows the
    // value "0" and a drop of 30.
    for (const auto& [key, value] : equippedAttributes.GetAttributePairs())
        if (key > 0 && attributes.Get(AttrKey(key)) == 0) addAttribute(key, "0", -value);
    // The -1 only selects the downward arrow: the effect of the suit is listed as a loss without
    // an amount.
    if (IsInActiveSuit(equipped, equippedItems)) {
        const auto suit = GetSuitEffectAttrSpan(
            tables, *equipped, GetSuitActiveAndLevel(*equipped, equippedItems), true);
        add(suit.attributeNames, suit.attributeValues, FormatChange(-1, ""));
    }
    return comparison;
}

std::array<std::int32_t, itemSlotCount> FindBetterItems(const Tables& tables,
                                                        const StructUser& user) {
    std::array<std::int32_t, itemSlotCount> betterItemIds{};
    std::array<int, itemSlotCount> bestScores;
    for (int slot = 0; slot < itemSlotCount; ++slot) {
        const std::optional<LookItem>& equipped = user.equipLook[slot];
        // No score is higher than the largest int, so this slot keeps the ID 0.
        bestScores[slot] = IsInActiveSuit(equipped, user.equipLook)
                               ? std::numeric_limits<int>::max()
                               : GetScoreOrZero(tables, equipped);
    }
    for (const LookItem& item : user.itemLook.Get()) {
        const int score = GetScore(tables, item), slot = int(item.typeItem);
        // An equal score is not better. With 500 equipped, items of 500, 520 and 520 give the
        // first one with 520.
        if (score <= bestScores[slot]) continue;
        bestScores[slot] = score;
        betterItemIds[slot] = item.id;
    }
    return betterItemIds;
}
