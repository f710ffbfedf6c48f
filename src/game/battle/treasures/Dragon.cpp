#include "game/battle/fighters/Buffs.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void BreatheFire(Treasures& holder, Occasion& hit) {
    if (hit.type != AttackType::PETDRAGON) return;
    hit.other->buffs.Add(BuffNameType::FIRE, ShareOf(holder.fighter.attribute.final.attack, 0.05f),
                         holder.fighter);
}

static constexpr Treasure rows[] = {{84, On::OtherHit, BreatheFire},
                                    {85,
                                     {.petAttackMultiplier = 0.5f, .petAttackSpeed = 0.12f},
                                     {.petAttackMultiplier = 0.5f, .petAttackSpeed = 0.03f}}};
constinit const Family dragon = rows;
