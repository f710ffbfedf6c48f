#include "game/battle/fighters/AttackType.h"
#include "game/battle/treasures/TreasureEffects.h"

static void ReduceTargetDefense(Treasures& treasures, TriggerContext& hit) {
    if (hit.type == AttackType::HANNYA)
        hit.target->buffs.Add(BuffNameType::DEFENSEDOWN, 1, treasures.fighter);
}

static float GetBiteDamageMultiplier(const Treasures& treasures) {
    return treasures.OwnsTreasure(BigMasks)    ? 0.65f
           : treasures.OwnsTreasure(FourMasks) ? 0.4f
                                               : 0.3f;
}

static constexpr DamageMultiplier damageMultipliers[] = {
    {AttackType::HANNYA, GetBiteDamageMultiplier}};

static constexpr TreasureEffect rows[] = {
    {Glare, TreasureTrigger::IndirectHit, ReduceTargetDefense}};
extern constinit const TreasureFamily HannyaFamily = {.rows = rows,
                                                      .multipliers = damageMultipliers};
