#include "game/battle/fighters/AttackType.h"
#include "game/battle/treasures/TreasureEffects.h"

// Lays an egg after a certain walking distance.
static void LayExplodingEgg(Treasures& treasures, TriggerContext&) {
    const double nextEggDistance = treasures.state.GetNumberStoredByTreasure(WalkingEggs) +
                                   (treasures.OwnsTreasure(DoubleYolk) ? 7.15 : 14.3);
    if (treasures.state.walkDistance <= nextEggDistance) return;
    treasures.state.SetNumberStoredByTreasure(WalkingEggs, treasures.state.walkDistance);
    treasures.summons.Spawn("Egg", treasures.fighter.GetNetworkPosition());
}

// Walking gives a defence bonus. A player keeps it until their weapon hits an enemy, the PlayerBoss
// until it stops walking.
static void AddDefenseWhileWalking(Treasures& treasures, TriggerContext&) {
    treasures.SetTreasureBonus(FastLegs, {.defense = 0.5f});
}
static void RemoveDefenseWhenStanding(Treasures& treasures, TriggerContext&) {
    if (!treasures.IsWalking()) treasures.RemoveTreasureBonus(FastLegs);
}

static Task<> RunEgg(Summon& egg) {
    egg.size = egg.HasTreasure(DoubleYolk) ? egg.ChooseForPlayerOrBoss(2, 4)
                                           : egg.ChooseForPlayerOrBoss(1.5f, 3);
    co_await egg.TelegraphArea(1.5f * egg.size, 1);
    egg.soundRequested.Emit("fire17");
    egg.HitAllFoes(1.5f * egg.size, AttackType::MOUNTEGG);
}

static constexpr NamedSummonScript summons[] = {{"Egg", RunEgg}};

static float GetEggDamageMultiplier(const Treasures&) { return 1.15f; }

static constexpr DamageMultiplier damageMultipliers[] = {
    {AttackType::MOUNTEGG, GetEggDamageMultiplier}};

static constexpr TreasureEffect rows[] = {
    {HenRide, {.speed = 0.2f}},
    {WalkingEggs, TreasureTrigger::OwnerWalking, LayExplodingEgg},
    {FastLegs, TreasureTrigger::OwnerWalking, AddDefenseWhileWalking},
    {FastLegs, TreasureTrigger::Hit, ClearTreasureBonus<FastLegs>, OwnerFilter::Players,
     TriggerOrder::Late},
    {FastLegs, TreasureTrigger::EachFifthFrame, RemoveDefenseWhenStanding, OwnerFilter::Boss}};
extern constinit const TreasureFamily FjalarFamily = {rows, summons, damageMultipliers};
