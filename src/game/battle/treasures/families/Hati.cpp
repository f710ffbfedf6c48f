#include "game/battle/treasures/TreasureEffects.h"

static void SaveWalkedDistance(Treasures& treasures, TriggerContext&) {
    treasures.state.SetNumberStoredByTreasure(MoonWolf, treasures.state.walkDistance);
}

static void GainRageByWalking(Treasures& treasures, TriggerContext&) {
    static constexpr float distancePerGain = 5.5f;
    if (treasures.state.walkDistance <=
        treasures.state.GetNumberStoredByTreasure(MoonWolf) + distancePerGain)
        return;
    treasures.state.SetNumberStoredByTreasure(MoonWolf, treasures.state.walkDistance);
    treasures.fighter.rage.AddRagePoints(20);
}

static void FillRage(Treasures& treasures, TriggerContext&) {
    treasures.fighter.rage.AddRagePoints(100);
}

static void ExtendRageAndAttackSpeed(Treasures& treasures, TriggerContext&) {
    treasures.fighter.rage.ExtendRage(treasures.ChooseForPlayerOrBoss(5, 10));
    treasures.SetTreasureBonus(LateMoon,
                               {.attackSpeed = treasures.ChooseForPlayerOrBoss(0.2f, 0.05f)});
}

static void IncreaseAttackDuringRage(Treasures& treasures, TriggerContext&) {
    treasures.SetTreasureBonus(FullMoon, {.attack = 0.8f, .defense = -0.3f});
}

static constexpr TreasureEffect rows[] = {
    {MoonWolf, TreasureTrigger::TreasureGained, SaveWalkedDistance},
    {MoonWolf, TreasureTrigger::OwnerWalking, GainRageByWalking, TriggerOrder::First},
    {SharedHowl, TreasureTrigger::CompanionRages, FillRage},
    {LateMoon, TreasureTrigger::RageBegins, ExtendRageAndAttackSpeed, TriggerOrder::Late},
    {LateMoon, TreasureTrigger::RageEnds, ClearTreasureBonus<LateMoon>, TriggerOrder::Late},
    {FullMoon, TreasureTrigger::RageBegins, IncreaseAttackDuringRage, TriggerOrder::Late},
    {FullMoon, TreasureTrigger::RageEnds, ClearTreasureBonus<FullMoon>, TriggerOrder::Late}};
extern constinit const TreasureFamily HatiFamily = {rows};
