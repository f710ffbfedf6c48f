#include "game/battle/fighters/AttackType.h"
#include "game/battle/treasures/TreasureEffects.h"

static void BurnTarget(Treasures& treasures, TriggerContext& hit) {
    if (hit.type != AttackType::PETDRAGON) return;
    hit.target->buffs.Add(BuffNameType::FIRE,
                          ScaleRounded(treasures.fighter.attribute.final.attack, 0.05f),
                          treasures.fighter);
}

static constexpr TreasureEffect rows[] = {{BigFire, TreasureTrigger::IndirectHit, BurnTarget},
                                          {Graduation,
                                           {.petAttackMultiplier = 0.5f, .petAttackSpeed = 0.12f},
                                           {.petAttackMultiplier = 0.5f, .petAttackSpeed = 0.03f}}};
extern constinit const TreasureFamily DragonFamily = {rows};
