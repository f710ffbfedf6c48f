#include "game/battle/treasures/TreasureEffects.h"

static void Burn(Treasures& holder, TriggerContext& hit) {
    const float share = holder.Has(Bonfire) ? 0.035f : 0.02f;
    const std::int32_t least = holder.IsBoss() ? 1 : 0;
    const std::int32_t heat = ScaleRounded(holder.fighter.attribute.final.attack, share);
    hit.target->buffs.Add(BuffNameType::FIRE, std::max(heat, least), holder.fighter);
}

static void HurtBurning(Treasures&, TriggerContext& hit) {
    if (hit.target->buffs.Find(BuffNameType::FIRE)) hit.modifier += 0.3f;
}

// Each hit increases the attack speed, up to four times. The bonus ends when the owner walks.
static void Quicken(Treasures& holder, TriggerContext&) {
    const float held = holder.fighter.bonuses.Of({BonusSourceKind::Treasure, Wildfire}).attackSpeed;
    const float step = holder.PickByOwner(0.3f, 0.12f);
    if (held < 3.5f * step) holder.SetBonus(Wildfire, {.attackSpeed = held + step});
}

static constexpr TreasureEffect rows[] = {
    {HandWarmer, TreasureTrigger::Hit, Burn},
    {HotIron, TreasureTrigger::Hit, HurtBurning, TriggerOrder::First},
    {Wildfire, TreasureTrigger::Hit, Quicken, TriggerOrder::Late},
    {Wildfire, TreasureTrigger::Walking, TakeBack<Wildfire>}};
extern constinit const TreasureFamily FireFamily = {rows};
