#include "game/battle/treasures/TreasureEffects.h"

static void MakeFirstHitCritical(Treasures&, TriggerContext& attack) {
    if (!TraitsOf(attack.type).isNormal || !attack.attackContext.isTargetAtFullHealth) return;
    attack.type =
        attack.type == AttackType::RANGE ? AttackType::RANGECRITICAL : AttackType::CRITICAL;
}

static void MakeBackAttackCritical(Treasures&, TriggerContext& attack) {
    if (attack.attackContext.isBehindTarget) attack.modifier += 1;
}

static void MakeRageAttacksCritical(Treasures& treasures, TriggerContext&) {
    if (treasures.fighter.rage.isRaging.Get()) treasures.SetBonus(SwordDance, {.critical = 1});
}

static constexpr TreasureEffect rows[] = {
    {Nothung, {.criticalEffect = 0.5f}},
    {FirstWord, TreasureTrigger::AttackChosen, MakeFirstHitCritical, TriggerOrder::First},
    {BackAttack, TreasureTrigger::CriticalChance, MakeBackAttackCritical},
    {SwordDance, TreasureTrigger::Gained, MakeRageAttacksCritical},
    {SwordDance, TreasureTrigger::RageBegins, MakeRageAttacksCritical, TriggerOrder::Last},
    {SwordDance, TreasureTrigger::RageEnds, ClearTreasureBonus<SwordDance>, TriggerOrder::Last}};
extern constinit const TreasureFamily NothungFamily = {rows};
