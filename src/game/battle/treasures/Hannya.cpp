#include "game/battle/fighters/Buffs.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void BreakArmour(Treasures& holder, Occasion& hit) {
    if (hit.type == AttackType::HANNYA)
        hit.other->buffs.Add(BuffNameType::DEFENSEDOWN, 1, holder.fighter);
}

static constexpr Treasure rows[] = {{128, On::OtherHit, BreakArmour}};
constinit const Family hannya = rows;
