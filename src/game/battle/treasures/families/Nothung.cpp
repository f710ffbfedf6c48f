#include "game/battle/fighters/AttackType.h"
#include "game/battle/treasures/TreasureEffects.h"

static void MakeFirstHitCritical(Treasures&, TriggerContext& attack) {
    if (!GetAttackTraits(attack.type).isNormalAttack || !attack.attackContext.isTargetAtFullHealth)
        return;
    attack.type =
        attack.type == AttackType::RANGE ? AttackType::RANGECRITICAL : AttackType::CRITICAL;
}

static void MakeBackAttackCritical(Treasures&, TriggerContext& attack) {
    if (attack.attackContext.isBehindTarget) attack.bonusFraction += 1;
}

static void MakeRageAttacksCritical(Treasures& treasures, TriggerContext&) {
    if (treasures.fighter.rage.isRaging.Get())
        treasures.SetTreasureBonus(SwordDance, {.critical = 1});
}

static constexpr TreasureEffect rows[] = {
    {Nothung, {.criticalEffect = 0.5f}},
    {FirstWord, TreasureTrigger::AttackTypeChosen, MakeFirstHitCritical, TriggerOrder::First},
    {BackAttack, TreasureTrigger::CriticalChanceCalculated, MakeBackAttackCritical},
    {SwordDance, TreasureTrigger::TreasureGained, MakeRageAttacksCritical},
    {SwordDance, TreasureTrigger::RageBegins, MakeRageAttacksCritical, TriggerOrder::Last},
    {SwordDance, TreasureTrigger::RageEnds, ClearTreasureBonus<SwordDance>, TriggerOrder::Last}};
extern constinit const TreasureFamily NothungFamily = {rows};
