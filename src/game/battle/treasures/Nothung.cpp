#include "game/battle/fighters/Rage.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void OpenWell(Treasures&, Occasion& attack) {
    if (!TraitsOf(attack.type).normal || !attack.sight.isWhole) return;
    attack.type =
        attack.type == AttackType::RANGE ? AttackType::RANGECRITICAL : AttackType::CRITICAL;
}

static void Backstab(Treasures&, Occasion& attack) {
    if (attack.sight.isBehind) attack.more += 1;
}

static void Excel(Treasures& holder, Occasion&) {
    if (holder.fighter.rage.raging.Get()) holder.Give(113, {.critical = 1});
}

static void Calm(Treasures& holder, Occasion&) { holder.TakeBack(113); }

static constexpr Treasure rows[] = {
    {110, {.criticalEffect = 0.5f}}, {111, On::AttackChosen, OpenWell}, {112, On::Luck, Backstab},
    {113, On::Gained, Excel},        {113, On::RageBegins, Excel},      {113, On::RageEnds, Calm}};
constinit const Family nothung = rows;
