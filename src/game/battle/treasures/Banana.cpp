#include "game/battle/treasures/Moments.h"

static void Hurry(Treasures& holder, Occasion&) { holder.Give(91, {.attackSpeed = 0.4f}); }
static void Rest(Treasures& holder, Occasion&) { holder.TakeBack(91); }

static void SlowAll(Treasures& holder, Occasion&) {
    EachEnemy(holder, [&](Character& enemy) {
        enemy.buffs.Add(BuffNameType::SPEEDDOWN, 1, holder.player);
    });
}

// Every treasure makes it quicker, those that it had before too.
void Treasures::CountHoard() {
    static constexpr std::int32_t hoard = 93;
    const auto held = static_cast<float>(state.treasureList.size());
    if (Has(hoard)) Give(hoard, {.attackSpeed = 0.04f * held});
}

static constexpr Treasure rows[] = {{90, {.attackSpeed = 0.15f}},
                                    {91, On::RageBegins, Hurry},
                                    {91, On::RageEnds, Rest},
                                    {92, On::RoomBegins, SlowAll}};
constinit const Family banana = rows;
