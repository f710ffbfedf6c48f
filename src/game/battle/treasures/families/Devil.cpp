#include "game/battle/treasures/Moments.h"

// In rage, plain attacks become the steps of a combo.
static void Combine(Treasures& holder, Occasion& attack) {
    if (!TraitsOf(attack.type).normal || !attack.sight.isRaging) return;
    const int step = holder.state.countAttackDevil % (holder.Has(ThirdHorn) ? 3 : 2);
    const AttackType first =
        attack.type == AttackType::RANGE ? AttackType::RANGEDEVIL1 : AttackType::DEVIL1;
    attack.type = static_cast<AttackType>(static_cast<int>(first) + step);
}

static void BreakArmour(Treasures& holder, Occasion& hit) {
    if (DevilStep(hit.type) > 0) hit.other->buffs.Add(BuffNameType::DEFENSEDOWN, 1, holder.fighter);
}

static void Enrage(Treasures& holder, Occasion&) { holder.fighter.rage.Gain(100); }

static constexpr Treasure rows[] = {{DevilDance, On::AttackChosen, Combine},
                                    {BadMorning, On::RoomBegins, Enrage},
                                    {ThirdHorn, On::Hit, BreakArmour}};
extern constinit const Family DevilFamily = {rows};
