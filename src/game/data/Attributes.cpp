#include "game/data/Attributes.h"

#include <charconv>

#include "engine/core/Rounding.h"
#include "game/data/EquipmentRows.h"
#include "game/data/NumberTexts.h"
#include "game/data/RichText.h"
#include "game/data/Tables.h"

void AttrsWrapper::Scale(float factor) {
    for (AttributePair& pair : attributePairs) {
        const auto key = static_cast<AttrKey>(pair.key);
        if (pair.key < 1 || pair.key >= firstAbilityKey || key == AttrKey::AttackRange) continue;
        if (key == AttrKey::AttackSpeed && pair.value < 0) continue;
        pair.value *= factor;
    }
}

void AttrsWrapper::Add(std::int32_t key, float value) {
    if (key == 0) return;
    for (AttributePair& pair : attributePairs) {
        if (pair.key == 0) pair = {key, 0};
        if (pair.key != key) continue;
        pair.value += value;
        return;
    }
}

void AttrsWrapper::Add(const AttrsWrapper& other) {
    for (const AttributePair& pair : other.attributePairs) Add(pair.key, pair.value);
}

float AttrsWrapper::Get(AttrKey key) const {
    for (const AttributePair& pair : attributePairs)
        if (pair.key == static_cast<std::int32_t>(key)) return pair.value;
    return 0;
}

AttrsWrapper::TextColumns AttrsWrapper::GetAttrSpanDesc(const Tables& tables) const {
    TextColumns columns;
    for (const AttributePair& pair : attributePairs) {
        if (pair.key <= 0) continue;
        const char* newLine = columns.attributeNames.empty() ? "" : "\n";
        columns.attributeNames += newLine + GetAttrKeyLine(tables, pair.key);
        columns.attributeValues += newLine + GetAttrValueLine(tables, pair.key, pair.value);
    }
    return columns;
}

std::string GetAttrKeyLine(const Tables& tables, std::int32_t key) {
    return AttributeIcon(std::min<std::int32_t>(key, TextIcon::Ability)) + tables.GetEquip(key).cn;
}

std::string GetAttrValueLine(const Tables& tables, std::int32_t key, float value) {
    if (key >= firstAbilityKey)
        return AttributeLink(tables.GetEquip(key).description, TextIcon::Explanation);
    switch (static_cast<AttrKey>(key)) {
        case AttrKey::AttackSpeed:
            if (value <= 0)
                return "<color=#FF9494>- " + PercentToDisplay(-value * 100) + "</color>";
            [[fallthrough]];
        case AttrKey::Critical:
        case AttrKey::PetAttackMultiplier:
            return "+ " + PercentToDisplay(value * 100);
        case AttrKey::WeaponAttack:
            return "+ " + PercentToDisplay(value);
        case AttrKey::CriticalDamage:
            return "+ " + FloatToDisplay(value, true);
        case AttrKey::AttackRange: {
            char digits[32];
            return "+ " + std::string(digits, std::to_chars(digits, digits + 32, value).ptr);
        }
        default:
            return "+ " + std::to_string(RoundToDecimals(value));
    }
}
