#include "game/battle/fighters/Buffs.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void Reap(Treasures& holder, Occasion& hit) {
    static constexpr double arrivesAfter = 0.2;  // seconds
    if (hit.type != AttackType::PETSICKLE || hit.other->IsBrood()) return;
    const std::int32_t won = std::max(ShareOf(hit.damage, holder.Has(125) ? 0.2f : 0.15f), 1);
    holder.app.loop.Delay(holder, arrivesAfter, [&fighter = holder.fighter, won] {
        fighter.Heal(won, fighter.net.Id());
    });
}

static void HurtHindered(Treasures&, Occasion& hit) {
    if (hit.type == AttackType::PETSICKLE && !hit.other->buffs.List().empty()) hit.more += 0.9f;
}

static constexpr Treasure rows[] = {{122, On::Harmed, Reap},
                                    {123, {.hpMax = 0.25f}},
                                    {124, On::OtherHit, HurtHindered},
                                    {125, {.petAttackMultiplier = 0.5f}}};
constinit const Family sickle = rows;
