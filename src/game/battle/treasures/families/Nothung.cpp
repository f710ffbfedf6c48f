#include "game/battle/treasures/Moments.h"

static void OpenWell(Treasures&, Occasion& attack) {
    if (!TraitsOf(attack.type).normal || !attack.sight.isWhole) return;
    attack.type =
        attack.type == AttackType::RANGE ? AttackType::RANGECRITICAL : AttackType::CRITICAL;
}

static void Backstab(Treasures&, Occasion& attack) {
    if (attack.sight.isBehind) attack.more += 1;
}

static void Excel(Treasures& holder, Occasion&) {
    if (holder.fighter.rage.raging.Get()) holder.Give(SwordDance, {.critical = 1});
}

static constexpr Treasure rows[] = {{Nothung, {.criticalEffect = 0.5f}},
                                    {FirstWord, On::AttackChosen, OpenWell, Turn::First},
                                    {BackAttack, On::Luck, Backstab},
                                    {SwordDance, On::Gained, Excel},
                                    {SwordDance, On::RageBegins, Excel, Turn::Last},
                                    {SwordDance, On::RageEnds, TakeBack<SwordDance>, Turn::Last}};
extern constinit const Family NothungFamily = {rows};
