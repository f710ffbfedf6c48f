#include "game/battle/treasures/TreasureEffects.h"

// Lays an egg after a certain walking distance. It explodes a second later.
static void Lay(Treasures& holder, TriggerContext&) {
    const double next = holder.state.GetValue(WalkingEggs) + (holder.Has(DoubleYolk) ? 7.15 : 14.3);
    if (holder.state.walkDistance <= next) return;
    holder.state.SetValue(WalkingEggs, holder.state.walkDistance);
    holder.summons.Spawn("Egg", holder.fighter.GetNetworkPosition());
}

// Walking gives a defence bonus. A player keeps it until the next hit on an enemy, the PlayerBoss
// until it stops walking.
static void Shelter(Treasures& holder, TriggerContext&) {
    holder.SetBonus(FastLegs, {.defense = 0.5f});
}
static void Stand(Treasures& holder, TriggerContext&) {
    if (!holder.Walks()) holder.ClearBonus(FastLegs);
}

static Task<> Egg(Summon& egg) {
    egg.size = egg.Has(DoubleYolk) ? egg.PickByOwner(2, 4) : egg.PickByOwner(1.5f, 3);
    co_await egg.TelegraphArea(1.5f * egg.size, 1);
    egg.soundPlayed.Emit("fire17");
    egg.HitAllFoes(1.5f * egg.size, AttackType::MOUNTEGG);
}

static constexpr NamedScript summons[] = {{"Egg", Egg}};

static float EggStrength(const Treasures&) { return 1.15f; }

static constexpr DamageMultiplier blows[] = {{AttackType::MOUNTEGG, EggStrength}};

static constexpr TreasureEffect rows[] = {
    {HenRide, {.speed = 0.2f}},
    {WalkingEggs, TreasureTrigger::Walking, Lay},
    {FastLegs, TreasureTrigger::Walking, Shelter},
    {FastLegs, TreasureTrigger::Hit, TakeBack<FastLegs>, OwnerFilter::Players, TriggerOrder::Late},
    {FastLegs, TreasureTrigger::FifthFrame, Stand, OwnerFilter::Boss}};
extern constinit const TreasureFamily FjalarFamily = {rows, summons, blows};
