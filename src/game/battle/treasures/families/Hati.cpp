#include "game/battle/treasures/TreasureEffects.h"

static void StartWalk(Treasures& holder, TriggerContext&) {
    holder.state.SetValue(MoonWolf, holder.state.walkDistance);
}

static void Roam(Treasures& holder, TriggerContext&) {
    static constexpr float stretch = 5.5f;
    if (holder.state.walkDistance <= holder.state.GetValue(MoonWolf) + stretch) return;
    holder.state.SetValue(MoonWolf, holder.state.walkDistance);
    holder.fighter.rage.Gain(20);
}

static void Join(Treasures& holder, TriggerContext&) { holder.fighter.rage.Gain(100); }

static void RageOn(Treasures& holder, TriggerContext&) {
    holder.fighter.rage.Prolong(holder.PickByOwner(5, 10));
    holder.SetBonus(LateMoon, {.attackSpeed = holder.PickByOwner(0.2f, 0.05f)});
}

static void RageHarder(Treasures& holder, TriggerContext&) {
    holder.SetBonus(FullMoon, {.attack = 0.8f, .defense = -0.3f});
}

static constexpr TreasureEffect rows[] = {
    {MoonWolf, TreasureTrigger::Gained, StartWalk},
    {MoonWolf, TreasureTrigger::Walking, Roam, TriggerOrder::First},
    {SharedHowl, TreasureTrigger::CompanionRages, Join},
    {LateMoon, TreasureTrigger::RageBegins, RageOn, TriggerOrder::Late},
    {LateMoon, TreasureTrigger::RageEnds, TakeBack<LateMoon>, TriggerOrder::Late},
    {FullMoon, TreasureTrigger::RageBegins, RageHarder, TriggerOrder::Late},
    {FullMoon, TreasureTrigger::RageEnds, TakeBack<FullMoon>, TriggerOrder::Late}};
extern constinit const TreasureFamily HatiFamily = {rows};
