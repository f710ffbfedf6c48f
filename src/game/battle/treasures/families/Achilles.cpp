#include "game/battle/treasures/TreasureEffects.h"

static void IncreaseAttackAfterKill(Treasures& treasures, TriggerContext& kill) {
    // summoned enemies do not count: new ones appear all the time
    if (kill.target->IsSummonedEnemy()) return;
    const float currentBonus =
        treasures.fighter.bonuses.GetBonus({BonusSourceKind::Treasure, Merits}).weapon;
    treasures.SetTreasureBonus(Merits, {.weapon = currentBonus + 0.04f});
}

static void IncreaseDamageToDebuffed(Treasures&, TriggerContext& hit) {
    if (!hit.target->buffs.GetAllBuffs().empty()) hit.bonusFraction += 0.4f;
}

static void IncreaseDamageToWounded(Treasures&, TriggerContext& hit) {
    if (GetHealthFraction(*hit.target) <= 0.5f) hit.bonusFraction += 0.9f;
}

static constexpr TreasureEffect rows[] = {
    {HerosHeel, {.attackRange = 0.2f}},
    {Merits, TreasureTrigger::EnemyKilled, IncreaseAttackAfterKill},
    {Merits, {}, {.weapon = 0.3f}},
    {WeakMoment, TreasureTrigger::Hit, IncreaseDamageToDebuffed, TriggerOrder::First},
    {LastPush, TreasureTrigger::Hit, IncreaseDamageToWounded, TriggerOrder::First}};
extern constinit const TreasureFamily AchillesFamily = {rows};
