#include "game/battle/fighters/Buffs.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

// These cost health, and never the last of it.
static void Pay(Treasures& holder, Occasion&) {
    Character& fighter = holder.fighter;
    const std::int32_t price = fighter.attribute.final.hpMax / 20;
    fighter.Take(std::max(std::min(price, fighter.hpState.Get().hp - 1), 0), fighter.net.Id());
}

static void WeakenAll(Treasures& holder, Occasion&) {
    Character& fighter = holder.fighter;
    const std::vector<Character*> foes = FoesOf(fighter);
    if (!foes.empty()) fighter.buffs.Add(BuffNameType::DEFENSEDOWN, 1, *foes.front());
    for (Character* foe : foes) foe->buffs.Add(BuffNameType::DEFENSEDOWN, 1, fighter);
}

static constexpr Treasure rows[] = {
    {86, On::Gained, Pay}, {87, On::RoomBegins, WeakenAll},
    {88, On::Gained, Pay}, {88, {.petAttackSpeed = 0.25f}, {.petAttackSpeed = 0.06f}},
    {89, On::Gained, Pay}, {89, {.attack = 0.15f, .petAttackMultiplier = 0.5f}}};
constinit const Family death = rows;
