#include "game/battle/treasures/TreasureEffects.h"

static void AddBonusForKill(Treasures& treasures, TriggerContext& kill) {
    // summoned enemies do not count: new ones appear all the time
    if (kill.target->IsSummonedEnemy()) return;
    const float currentBonus =
        treasures.fighter.bonuses.GetBonus({BonusSourceKind::Treasure, Merits}).weapon;
    treasures.SetBonus(Merits, {.weapon = currentBonus + 0.04f});
}

static void BoostHitsOnDebuffed(Treasures&, TriggerContext& hit) {
    if (!hit.target->buffs.GetAllBuffs().empty()) hit.bonusFraction += 0.4f;
}

static void BoostHitsOnWounded(Treasures&, TriggerContext& hit) {
    if (GetHealthFraction(*hit.target) <= 0.5f) hit.bonusFraction += 0.9f;
}

static constexpr TreasureEffect rows[] = {
    {HerosHeel, {.attackRange = 0.2f}},
    {Merits, TreasureTrigger::EnemyKilled, AddBonusForKill},
    {Merits, {}, {.weapon = 0.3f}},
    {WeakMoment, TreasureTrigger::Hit, BoostHitsOnDebuffed, TriggerOrder::First},
    {LastPush, TreasureTrigger::Hit, BoostHitsOnWounded, TriggerOrder::First}};
extern constinit const TreasureFamily AchillesFamily = {rows};
