#include "game/battle/treasures/TreasureEffects.h"

static void BreakArmour(Treasures& holder, TriggerContext& hit) {
    if (hit.type == AttackType::HANNYA)
        hit.target->buffs.Add(BuffNameType::DEFENSEDOWN, 1, holder.fighter);
}

static float BiteStrength(const Treasures& holder) {
    return holder.Has(BigMasks) ? 0.65f : holder.Has(FourMasks) ? 0.4f : 0.3f;
}

static constexpr DamageMultiplier blows[] = {{AttackType::HANNYA, BiteStrength}};

static constexpr TreasureEffect rows[] = {{Glare, TreasureTrigger::IndirectHit, BreakArmour}};
extern constinit const TreasureFamily HannyaFamily = {.rows = rows, .multipliers = blows};
