#include "game/battle/treasures/Moments.h"

// An egg is laid where it walks, and bursts a little later.
static void Lay(Treasures& holder, Occasion&) {
    const double next = holder.state.Note(WalkingEggs) + (holder.Has(DoubleYolk) ? 7.15 : 14.3);
    if (holder.state.walkDistance <= next) return;
    holder.state.Note(WalkingEggs, holder.state.walkDistance);
    holder.summons.Call("Egg", holder.fighter.PublishedPlace());
}

// Walking protects until the next blow, the player boss until it stands.
static void Shelter(Treasures& holder, Occasion&) { holder.Give(FastLegs, {.defense = 0.5f}); }
static void Stand(Treasures& holder, Occasion&) {
    if (!holder.Walks()) holder.TakeBack(FastLegs);
}

static Task<> Egg(Summon& egg) {
    egg.size = egg.Has(DoubleYolk) ? egg.Of(2, 4) : egg.Of(1.5f, 3);
    co_await egg.Aim(1.5f * egg.size, 1);
    egg.sounds.Emit("fire17");
    egg.Strike(1.5f * egg.size, AttackType::MOUNTEGG);
}

static constexpr NamedScript summons[] = {{"Egg", Egg}};

static float EggStrength(const Treasures&) { return 1.15f; }

static constexpr FamilyBlow blows[] = {{AttackType::MOUNTEGG, EggStrength}};

static constexpr Treasure rows[] = {
    {HenRide, {.speed = 0.2f}},
    {WalkingEggs, On::Walking, Lay},
    {FastLegs, On::Walking, Shelter},
    {FastLegs, On::Hit, TakeBack<FastLegs>, Whose::Players, Turn::Late},
    {FastLegs, On::FifthFrame, Stand, Whose::Boss}};
extern constinit const Family FjalarFamily = {rows, summons, blows};
