#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

// What people give, and the merchant sells. Recorded players have none of it.

static void Cure(Treasures& holder, Occasion&) {
    Character& fighter = holder.fighter;
    fighter.Heal(ShareOf(fighter.attribute.final.hpMax, 0.2f), fighter.net.Id());
}

static constexpr Treasure rows[] = {{114, {.defense = 0.3f}, {}},
                                    {115, {.attack = 0.3f}, {}},
                                    {117, {.hpMax = 0.3f}, {}},
                                    {118, {.criticalEffect = 0.77f}, {}},
                                    {119, {.attackRange = 0.2f}, {}},
                                    {120, {.attackSpeed = 0.3f}, {}},
                                    {121, On::Gained, Cure, Whose::Players}};
constinit const Family npc = rows;
