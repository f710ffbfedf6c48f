#include "game/equipment/Comparison.h"

#include <cmath>
#include <limits>

#include "game/data/LookScore.h"
#include "game/data/Looks.h"
#include "game/data/RichText.h"
#include "game/data/Suits.h"

static constexpr int scoreIcon = 29;

static std::string FormatChange(float by, const std::string& amount) {
    if (by == 0) return "";
    return by > 0 ? "<color=#3DB87A>▲ " + amount + "</color>"
                  : "<color=#F07F7F>▼ " + amount + "</color>";
}

static std::string Amount(const Tables& tables, std::int32_t key, float by) {
    if (key >= firstAbility) return "";
    constexpr std::size_t sign = 2;  // length of the "+ " in "+ 12"
    return GetAttrValueLine(tables, key, std::abs(by)).substr(sign);
}

static int ScoreOf(const Tables& tables, const std::optional<LookItem>& worn) {
    return worn ? GetScore(tables, *worn) : 0;
}

static bool IsInActiveSuit(const std::optional<LookItem>& piece, const EquipLook& worn) {
    return piece && GetSuitActiveAndLevel(*piece, worn).active;
}

Comparison Compare(const Tables& tables, const LookItem& piece, const EquipLook& looks,
                   int playerLevel) {
    const std::optional<LookItem>& worn = looks[int(piece.typeItem)];
    const int score = GetScore(tables, piece), more = score - ScoreOf(tables, worn);
    Comparison told{AttributeIcon(scoreIcon) + "装备分", std::to_string(score),
                    FormatChange(float(more), std::to_string(std::abs(more)))};
    const auto add = [&](const std::string& key, const std::string& value,
                         const std::string& change) {
        told.keys += "\n" + key;
        told.values += "\n" + value;
        told.changes += "\n" + change;
    };
    const auto addAttribute = [&](std::int32_t key, const std::string& value, float by) {
        const std::string amount = Amount(tables, key, by);
        const bool isSeen = amount != "0" && amount != "0%";
        add(GetAttrKeyLine(tables, key), value, isSeen ? FormatChange(by, amount) : "");
    };
    // If no item is equipped in this slot, the attributes are shown without differences.
    const AttrsWrapper gives = GetAttrsWrapper(tables, piece, playerLevel);
    const AttrsWrapper gave = worn ? GetAttrsWrapper(tables, *worn, playerLevel) : gives;
    for (const auto& [key, value] : gives.Pairs())
        if (key > 0)
            addAttribute(key, GetAttrValueLine(tables, key, value), value - gave.Get(AttrKey(key)));
    for (const auto& [key, value] : gave.Pairs())
        if (key > 0 && gives.Get(AttrKey(key)) == 0) addAttribute(key, "0", -value);
    if (IsInActiveSuit(worn, looks)) {
        const auto suit =
            GetSuitEffectAttrSpan(tables, *worn, GetSuitActiveAndLevel(*worn, looks), true);
        add(suit.keys, suit.values, FormatChange(-1, ""));
    }
    return told;
}

std::array<std::int32_t, slots> FindUpgrades(const Tables& tables, const StructUser& user) {
    std::array<std::int32_t, slots> better{};
    std::array<int, slots> best;
    for (int slot = 0; slot < slots; ++slot) {
        const std::optional<LookItem>& worn = user.equipLook[slot];
        best[slot] = IsInActiveSuit(worn, user.equipLook) ? std::numeric_limits<int>::max()
                                                          : ScoreOf(tables, worn);
    }
    for (const LookItem& piece : user.itemLook.Get()) {
        const int score = GetScore(tables, piece), slot = int(piece.typeItem);
        if (score <= best[slot]) continue;
        best[slot] = score;
        better[slot] = piece.id;
    }
    return better;
}
