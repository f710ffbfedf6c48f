#include "game/battle/treasures/TreasureEffects.h"

static void StartMeasuringWalk(Treasures& treasures, TriggerContext&) {
    treasures.state.SetTreasureValue(MoonWolf, treasures.state.walkDistance);
}

static void GainRageByWalking(Treasures& treasures, TriggerContext&) {
    static constexpr float distancePerGain = 5.5f;
    if (treasures.state.walkDistance <=
        treasures.state.GetTreasureValue(MoonWolf) + distancePerGain)
        return;
    treasures.state.SetTreasureValue(MoonWolf, treasures.state.walkDistance);
    treasures.fighter.rage.AddRagePoints(20);
}

static void FillRage(Treasures& treasures, TriggerContext&) {
    treasures.fighter.rage.AddRagePoints(100);
}

static void ProlongRage(Treasures& treasures, TriggerContext&) {
    treasures.fighter.rage.ExtendRage(treasures.ChooseForPlayerOrBoss(5, 10));
    treasures.SetBonus(LateMoon, {.attackSpeed = treasures.ChooseForPlayerOrBoss(0.2f, 0.05f)});
}

static void StrengthenRage(Treasures& treasures, TriggerContext&) {
    treasures.SetBonus(FullMoon, {.attack = 0.8f, .defense = -0.3f});
}

static constexpr TreasureEffect rows[] = {
    {MoonWolf, TreasureTrigger::TreasureGained, StartMeasuringWalk},
    {MoonWolf, TreasureTrigger::OwnerWalking, GainRageByWalking, TriggerOrder::First},
    {SharedHowl, TreasureTrigger::CompanionRages, FillRage},
    {LateMoon, TreasureTrigger::RageBegins, ProlongRage, TriggerOrder::Late},
    {LateMoon, TreasureTrigger::RageEnds, ClearTreasureBonus<LateMoon>, TriggerOrder::Late},
    {FullMoon, TreasureTrigger::RageBegins, StrengthenRage, TriggerOrder::Late},
    {FullMoon, TreasureTrigger::RageEnds, ClearTreasureBonus<FullMoon>, TriggerOrder::Late}};
extern constinit const TreasureFamily HatiFamily = {rows};
