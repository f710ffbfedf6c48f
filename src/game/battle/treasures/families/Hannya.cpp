#include "game/battle/treasures/Moments.h"

static void BreakArmour(Treasures& holder, Occasion& hit) {
    if (hit.type == AttackType::HANNYA)
        hit.other->buffs.Add(BuffNameType::DEFENSEDOWN, 1, holder.fighter);
}

static constexpr Treasure rows[] = {{Glare, On::OtherHit, BreakArmour}};
extern constinit const Family HannyaFamily = {rows};
