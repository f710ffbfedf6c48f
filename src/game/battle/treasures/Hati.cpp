#include "game/battle/fighters/Rage.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void StartWalk(Treasures& holder, Occasion&) {
    holder.state.walkDistance102 = holder.state.walkDistance;
}

static void Roam(Treasures& holder, Occasion&) {
    static constexpr float stretch = 5.5f;
    if (holder.state.walkDistance <= holder.state.walkDistance102 + stretch) return;
    holder.state.walkDistance102 = holder.state.walkDistance;
    holder.fighter.rage.Gain(20);
}

static void Join(Treasures& holder, Occasion&) { holder.fighter.rage.Gain(100); }

static void RageOn(Treasures& holder, Occasion&) {
    holder.fighter.rage.Prolong(holder.Of(5, 10));
    holder.Give(104, {.attackSpeed = holder.Of(0.2f, 0.05f)});
}

static void RageHarder(Treasures& holder, Occasion&) {
    holder.Give(105, {.attack = 0.8f, .defense = -0.3f});
}

template <std::int32_t id>
static void Calm(Treasures& holder, Occasion&) {
    holder.TakeBack(id);
}

static constexpr Treasure rows[] = {
    {102, On::Gained, StartWalk},    {102, On::Walking, Roam},
    {103, On::CompanionRages, Join}, {104, On::RageBegins, RageOn},
    {104, On::RageEnds, Calm<104>},  {105, On::RageBegins, RageHarder},
    {105, On::RageEnds, Calm<105>}};
constinit const Family hati = rows;
