#include "game/battle/treasures/Moments.h"

static void BreakArmour(Treasures& holder, Occasion& hit) {
    if (hit.type == AttackType::HANNYA)
        hit.other->buffs.Add(BuffNameType::DEFENSEDOWN, 1, holder.fighter);
}

static float BiteStrength(const Treasures& holder) {
    return holder.Has(BigMasks) ? 0.65f : holder.Has(FourMasks) ? 0.4f : 0.3f;
}

static constexpr FamilyBlow blows[] = {{AttackType::HANNYA, BiteStrength}};

static constexpr Treasure rows[] = {{Glare, On::OtherHit, BreakArmour}};
extern constinit const Family HannyaFamily = {.rows = rows, .blows = blows};
