#include "game/battle/treasures/TreasureEffects.h"

static void OpenWell(Treasures&, TriggerContext& attack) {
    if (!TraitsOf(attack.type).normal || !attack.attackContext.isTargetAtFullHealth) return;
    attack.type =
        attack.type == AttackType::RANGE ? AttackType::RANGECRITICAL : AttackType::CRITICAL;
}

static void Backstab(Treasures&, TriggerContext& attack) {
    if (attack.attackContext.isBehindTarget) attack.modifier += 1;
}

static void Excel(Treasures& holder, TriggerContext&) {
    if (holder.fighter.rage.raging.Get()) holder.SetBonus(SwordDance, {.critical = 1});
}

static constexpr TreasureEffect rows[] = {
    {Nothung, {.criticalEffect = 0.5f}},
    {FirstWord, TreasureTrigger::AttackChosen, OpenWell, TriggerOrder::First},
    {BackAttack, TreasureTrigger::CriticalChance, Backstab},
    {SwordDance, TreasureTrigger::Gained, Excel},
    {SwordDance, TreasureTrigger::RageBegins, Excel, TriggerOrder::Last},
    {SwordDance, TreasureTrigger::RageEnds, TakeBack<SwordDance>, TriggerOrder::Last}};
extern constinit const TreasureFamily NothungFamily = {rows};
