#include "game/battle/treasures/Moments.h"

static void Hurry(Treasures& holder, Occasion&) {
    holder.Give(RipeBanana, {.attackSpeed = holder.Of(0.4f, 0.12f)});
}

static void SlowAll(Treasures& holder, Occasion&) {
    EachFoe(holder,
            [&](Character& foe) { foe.buffs.Add(BuffNameType::SPEEDDOWN, 1, holder.fighter); });
}

// Every treasure makes it quicker, those that it had before too.
static void CountHoard(Treasures& holder, Occasion&) {
    const auto held = static_cast<float>(holder.state.treasureList.size());
    holder.Give(GoldenBanana, {.attackSpeed = holder.Of(0.04f * held, 0.07f)});
}

static constexpr Treasure rows[] = {{BananaFriend, {.attackSpeed = 0.15f}, {.attackSpeed = 0.05f}},
                                    {RipeBanana, On::RageBegins, Hurry, Turn::Last},
                                    {RipeBanana, On::RageEnds, TakeBack<RipeBanana>, Turn::Last},
                                    {BananaPeel, On::RoomBegins, SlowAll},
                                    {GoldenBanana, On::AnyGained, CountHoard}};
extern constinit const Family BananaFamily = {rows};
