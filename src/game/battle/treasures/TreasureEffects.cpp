#include "game/battle/treasures/TreasureEffects.h"

#include <algorithm>
#include <map>

static std::span<const TreasureEffect* const> RowsAt(TreasureTrigger on) {
    static const auto all = [] {
        std::map<TreasureTrigger, std::vector<const TreasureEffect*>> all;
        for (const TreasureFamily* family : families)
            for (const TreasureEffect& row : family->rows) all[row.on].push_back(&row);
        for (auto& [moment, rows] : all)
            std::ranges::stable_sort(
                rows, {}, [](const TreasureEffect* row) { return std::pair(row->turn, row->id); });
        return all;
    }();
    const auto rows = all.find(on);
    if (rows == all.end()) return {};
    return rows->second;
}

SummonScript FindSummonScript(std::string_view name) {
    for (const TreasureFamily* family : families)
        for (const NamedScript& summon : family->summons)
            if (summon.name == name) return summon.script;
    return nullptr;
}

static bool IsFor(const TreasureEffect& row, const Treasures& holder) {
    return row.whose == OwnerFilter::All || (row.whose == OwnerFilter::Boss) == holder.IsBoss();
}

void Treasures::RunEffects(TreasureTrigger on, TriggerContext& moment) {
    for (const TreasureEffect* row : RowsAt(on))
        if ((row->id == anyTreasure || Has(row->id)) && IsFor(*row, *this)) row->act(*this, moment);
}

void Treasures::Trigger(TreasureTrigger on, TriggerContext moment) {
    moment.type = ToPlayerAttackType(moment.type);
    RunEffects(on, moment);
}

bool Treasures::TryAbsorb(TreasureTrigger on) {
    TriggerContext blow;
    RunEffects(on, blow);
    return blow.isAbsorbed;
}

float Treasures::GetCriticalBonus(const AttackContext& sight) {
    TriggerContext moment{.attackContext = sight};
    RunEffects(TreasureTrigger::CriticalChance, moment);
    return moment.modifier;
}

AttackType Treasures::ModifyAttackType(AttackType drawn, const AttackContext& sight) {
    TriggerContext moment{.type = drawn, .attackContext = sight};
    RunEffects(TreasureTrigger::AttackChosen, moment);
    return moment.type;
}

float Treasures::ModifyDamage(const HitInfo& blow, float damage) {
    const AttackTraits traits = TraitsOf(blow.type);
    TriggerContext moment{.target = &blow.defender, .type = ToPlayerAttackType(blow.type)};
    RunEffects(traits.blade || traits.staff ? TreasureTrigger::Hit : TreasureTrigger::IndirectHit,
               moment);
    if (traits.critical) RunEffects(TreasureTrigger::CriticalHit, moment);
    return damage * (1 + moment.modifier);
}

float Treasures::Multiplier(AttackType type) const {
    for (const TreasureFamily* family : families)
        for (const DamageMultiplier& blow : family->multipliers)
            if (blow.type == ToPlayerAttackType(type)) return blow.multiplier(*this);
    return player ? TraitsOf(type).multiplier : 1;
}

// Applies a treasure's bonus and effects. A treasure that is gained twice gives its bonus twice.
void Treasures::Gain(std::int32_t id) {
    for (const TreasureEffect* row : RowsAt(TreasureTrigger::Gained)) {
        if (row->id != id || row->act) continue;
        Bonus bonus = fighter.bonuses.Of({BonusSourceKind::Treasure, id});
        SetBonus(id, bonus += player ? row->bonus : row->bossBonus);
    }
    if (player) ActGained(id);
    Trigger(TreasureTrigger::AnyGained);
}

void Treasures::ActGained(std::int32_t id) {
    TriggerContext moment;
    for (const TreasureEffect* row : RowsAt(TreasureTrigger::Gained))
        if (row->id == id && row->act && IsFor(*row, *this)) row->act(*this, moment);
}
