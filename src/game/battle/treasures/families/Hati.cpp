#include "game/battle/treasures/Moments.h"

static void StartWalk(Treasures& holder, Occasion&) {
    holder.state.Note(MoonWolf, holder.state.walkDistance);
}

static void Roam(Treasures& holder, Occasion&) {
    static constexpr float stretch = 5.5f;
    if (holder.state.walkDistance <= holder.state.Note(MoonWolf) + stretch) return;
    holder.state.Note(MoonWolf, holder.state.walkDistance);
    holder.fighter.rage.Gain(20);
}

static void Join(Treasures& holder, Occasion&) { holder.fighter.rage.Gain(100); }

static void RageOn(Treasures& holder, Occasion&) {
    holder.fighter.rage.Prolong(holder.Of(5, 10));
    holder.Give(LateMoon, {.attackSpeed = holder.Of(0.2f, 0.05f)});
}

static void RageHarder(Treasures& holder, Occasion&) {
    holder.Give(FullMoon, {.attack = 0.8f, .defense = -0.3f});
}

static constexpr Treasure rows[] = {{MoonWolf, On::Gained, StartWalk},
                                    {MoonWolf, On::Walking, Roam, Turn::First},
                                    {SharedHowl, On::CompanionRages, Join},
                                    {LateMoon, On::RageBegins, RageOn, Turn::Late},
                                    {LateMoon, On::RageEnds, TakeBack<LateMoon>, Turn::Late},
                                    {FullMoon, On::RageBegins, RageHarder, Turn::Late},
                                    {FullMoon, On::RageEnds, TakeBack<FullMoon>, Turn::Late}};
extern constinit const Family HatiFamily = {rows};
