#include "game/battle/treasures/TreasureEffects.h"

// A bubble absorbs the next hit on its owner. Its state is stored in the values of two treasures.
// The value of BubbleCloud is 1 while the bubble exists. The value of NextBubble is the time at
// which the next bubble appears, or 0 if none is planned.

static constexpr double firstBubbleDelay = 1.5, nextBubbleDelay = 10;  // seconds

static void SetShieldBubble(Treasures& treasures, bool hasShieldBubble) {
    const double now = treasures.app.loop.clock.time;
    treasures.state.SetNumberStoredByTreasure(
        NextBubble,
        !hasShieldBubble && treasures.OwnsTreasure(NextBubble) ? now + nextBubbleDelay : 0);
    treasures.SyncNumberStoredByTreasure(BubbleCloud, hasShieldBubble);
    if (hasShieldBubble && treasures.OwnsTreasure(CloudWalk))
        treasures.SetTreasureBonus(CloudWalk, {.speed = 0.15f, .attackSpeed = 0.3f});
    else
        treasures.RemoveTreasureBonus(CloudWalk);
}

static void ScheduleFirstShieldBubble(Treasures& treasures, TriggerContext&) {
    treasures.state.SetNumberStoredByTreasure(NextBubble,
                                              treasures.app.loop.clock.time + firstBubbleDelay);
}

static void ScheduleNextShieldBubble(Treasures& treasures, TriggerContext&) {
    if (!treasures.state.GetNumberStoredByTreasure(NextBubble) &&
        !treasures.state.GetNumberStoredByTreasure(BubbleCloud))
        treasures.state.SetNumberStoredByTreasure(NextBubble,
                                                  treasures.app.loop.clock.time + nextBubbleDelay);
}

static void CreateShieldBubble(Treasures& treasures, TriggerContext&) {
    SetShieldBubble(treasures, true);
}

static void CreateScheduledShieldBubble(Treasures& treasures, TriggerContext&) {
    const double bubbleTime = treasures.state.GetNumberStoredByTreasure(NextBubble);
    if (bubbleTime != 0 && treasures.app.loop.clock.time >= bubbleTime)
        SetShieldBubble(treasures, true);
}

static void AbsorbHitWithBubble(Treasures& treasures, TriggerContext& hit) {
    hit.isHitAbsorbed = treasures.state.GetNumberStoredByTreasure(BubbleCloud);
    if (hit.isHitAbsorbed) SetShieldBubble(treasures, false);
}

static void HealOnceAtHalfHealth(Treasures& treasures, TriggerContext&) {
    // A dead player is not healed. The treasure is not used up, so it can still heal the player
    // once after the revival.
    if (treasures.fighter.IsDead()) return;
    if (treasures.state.GetNumberStoredByTreasure(LastBubble) ||
        GetHealthFraction(treasures.fighter) > 0.5f)
        return;
    treasures.state.SetNumberStoredByTreasure(LastBubble, true);
    treasures.fighter.Heal(treasures.fighter.attribute.final.HPMax, treasures.fighter.net.Id());
    SetShieldBubble(treasures, true);
}

static constexpr TreasureEffect rows[] = {
    {BubbleCloud, TreasureTrigger::TreasureGained, ScheduleFirstShieldBubble, OwnerFilter::Players},
    {NextBubble, TreasureTrigger::TreasureGained, ScheduleNextShieldBubble, OwnerFilter::Players},
    {CloudWalk, TreasureTrigger::TreasureGained, CreateShieldBubble, OwnerFilter::Players},
    {LastBubble, TreasureTrigger::TreasureGained, HealOnceAtHalfHealth, OwnerFilter::Players},
    {LastBubble, TreasureTrigger::HealthLost, HealOnceAtHalfHealth, OwnerFilter::Players},
    {anyTreasure, TreasureTrigger::EachFifthFrame, CreateScheduledShieldBubble},
    {anyTreasure, TreasureTrigger::BeforeHitTaken, AbsorbHitWithBubble}};
extern constinit const TreasureFamily CloudFamily = {rows};
