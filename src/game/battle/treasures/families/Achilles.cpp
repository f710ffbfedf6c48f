#include "game/battle/treasures/TreasureEffects.h"

static void Sharpen(Treasures& holder, TriggerContext& fallen) {
    // summoned enemies do not count: new ones appear all the time
    if (fallen.target->IsBrood()) return;
    const float held = holder.fighter.bonuses.Of({BonusSourceKind::Treasure, Merits}).weapon;
    holder.SetBonus(Merits, {.weapon = held + 0.04f});
}

static void HurtHindered(Treasures&, TriggerContext& hit) {
    if (!hit.target->buffs.List().empty()) hit.modifier += 0.4f;
}

static void HurtWounded(Treasures&, TriggerContext& hit) {
    if (GetHealthFraction(*hit.target) <= 0.5f) hit.modifier += 0.9f;
}

static constexpr TreasureEffect rows[] = {
    {HerosHeel, {.attackRange = 0.2f}},
    {Merits, TreasureTrigger::EnemyFallen, Sharpen},
    {Merits, {}, {.weapon = 0.3f}},
    {WeakMoment, TreasureTrigger::Hit, HurtHindered, TriggerOrder::First},
    {LastPush, TreasureTrigger::Hit, HurtWounded, TriggerOrder::First}};
extern constinit const TreasureFamily AchillesFamily = {rows};
