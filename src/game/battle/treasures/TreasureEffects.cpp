#include "game/battle/treasures/TreasureEffects.h"

#include <algorithm>
#include <map>

#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Damage.h"

static std::span<const TreasureEffect* const> GetEffects(TreasureTrigger trigger) {
    static const auto effectsByTrigger = [] {
        std::map<TreasureTrigger, std::vector<const TreasureEffect*>> sortedEffects;
        for (const TreasureFamily* family : families)
            for (const TreasureEffect& row : family->rows)
                sortedEffects[row.trigger].push_back(&row);
        for (auto& [eventType, rows] : sortedEffects)
            std::ranges::stable_sort(
                rows, {}, [](const TreasureEffect* row) { return std::pair(row->order, row->id); });
        return sortedEffects;
    }();
    const auto rows = effectsByTrigger.find(trigger);
    if (rows == effectsByTrigger.end()) return {};
    return rows->second;
}

SummonScript FindSummonScript(std::string_view name) {
    for (const TreasureFamily* family : families)
        for (const NamedSummonScript& summon : family->summons)
            if (summon.name == name) return summon.script;
    return nullptr;
}

static bool AppliesToOwner(const TreasureEffect& row, const Treasures& treasures) {
    return row.ownerFilter == OwnerFilter::All ||
           (row.ownerFilter == OwnerFilter::Boss) == treasures.IsBoss();
}

void Treasures::RunEffects(TreasureTrigger trigger, TriggerContext& context) {
    for (const TreasureEffect* row : GetEffects(trigger))
        if ((row->id == anyTreasure || OwnsTreasure(row->id)) && AppliesToOwner(*row, *this))
            row->handler(*this, context);
}

void Treasures::Trigger(TreasureTrigger trigger, TriggerContext context) {
    context.type = ConvertBossToPlayerAttackType(context.type);
    RunEffects(trigger, context);
}

bool Treasures::TryAbsorbHit(TreasureTrigger trigger) {
    TriggerContext context;
    RunEffects(trigger, context);
    return context.isHitAbsorbed;
}

float Treasures::GetCriticalBonus(const AttackContext& attackContext) {
    TriggerContext context{.attackContext = attackContext};
    RunEffects(TreasureTrigger::CriticalChanceCalculated, context);
    return context.bonusFraction;
}

AttackType Treasures::ModifyAttackType(AttackType chosenType, const AttackContext& attackContext) {
    TriggerContext context{.type = chosenType, .attackContext = attackContext};
    RunEffects(TreasureTrigger::AttackTypeChosen, context);
    return context.type;
}

float Treasures::ModifyDamage(const HitInfo& hit, float damage) {
    const AttackTraits traits = GetAttackTraits(hit.type);
    TriggerContext context{.target = &hit.defender,
                           .type = ConvertBossToPlayerAttackType(hit.type)};
    RunEffects(traits.isMeleeAttack || traits.isStaffAttack ? TreasureTrigger::Hit
                                                            : TreasureTrigger::IndirectHit,
               context);
    if (traits.isCritical) RunEffects(TreasureTrigger::CriticalHit, context);
    return damage * (1 + context.bonusFraction);
}

float Treasures::GetDamageMultiplier(AttackType type) const {
    for (const TreasureFamily* family : families)
        for (const DamageMultiplier& row : family->multipliers)
            if (row.type == ConvertBossToPlayerAttackType(type))
                return row.getDamageMultiplier(*this);
    return player ? GetAttackTraits(type).damageMultiplier : 1;
}

// Applies a treasure's bonus and, for players, the effects of gaining it. Those of a PlayerBoss
// only run when its fight begins. A treasure that is gained twice gives its bonus twice.
void Treasures::ApplyTreasure(std::int32_t id) {
    for (const TreasureEffect* row : GetEffects(TreasureTrigger::TreasureGained)) {
        if (row->id != id || row->handler) continue;
        Bonus bonus = fighter.bonuses.GetBonus({BonusSourceKind::Treasure, id});
        SetTreasureBonus(id, bonus += player ? row->bonus : row->bossBonus);
    }
    if (player) RunGainEffects(id);
    Trigger(TreasureTrigger::AnyTreasureGained);
}

void Treasures::RunGainEffects(std::int32_t id) {
    TriggerContext context;
    for (const TreasureEffect* row : GetEffects(TreasureTrigger::TreasureGained))
        if (row->id == id && row->handler && AppliesToOwner(*row, *this))
            row->handler(*this, context);
}
