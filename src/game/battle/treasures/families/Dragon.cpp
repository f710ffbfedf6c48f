#include "game/battle/treasures/Moments.h"

static void BreatheFire(Treasures& holder, Occasion& hit) {
    if (hit.type != AttackType::PETDRAGON) return;
    hit.other->buffs.Add(BuffNameType::FIRE, ShareOf(holder.fighter.attribute.final.attack, 0.05f),
                         holder.fighter);
}

static constexpr Treasure rows[] = {{BigFire, On::OtherHit, BreatheFire},
                                    {Graduation,
                                     {.petAttackMultiplier = 0.5f, .petAttackSpeed = 0.12f},
                                     {.petAttackMultiplier = 0.5f, .petAttackSpeed = 0.03f}}};
extern constinit const Family DragonFamily = {rows};
