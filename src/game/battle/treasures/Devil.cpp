#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Rage.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

// In rage, plain attacks become the steps of a combo.
static void Combine(Treasures& holder, Occasion& attack) {
    if (!TraitsOf(attack.type).normal || !attack.sight.isRaging) return;
    const int step = holder.state.countAttackDevil % (holder.Has(76) ? 3 : 2);
    const AttackType first =
        attack.type == AttackType::RANGE ? AttackType::RANGEDEVIL1 : AttackType::DEVIL1;
    attack.type = static_cast<AttackType>(static_cast<int>(first) + step);
}

static void BreakArmour(Treasures& holder, Occasion& hit) {
    if (DevilStep(hit.type) > 0) hit.other->buffs.Add(BuffNameType::DEFENSEDOWN, 1, holder.fighter);
}

static void Enrage(Treasures& holder, Occasion&) { holder.fighter.rage.Gain(100); }

static constexpr Treasure rows[] = {
    {74, On::AttackChosen, Combine}, {75, On::RoomBegins, Enrage}, {76, On::Hit, BreakArmour}};
constinit const Family devil = rows;
