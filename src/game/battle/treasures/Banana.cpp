#include "game/battle/fighters/Buffs.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void Hurry(Treasures& holder, Occasion&) {
    holder.Give(91, {.attackSpeed = holder.Of(0.4f, 0.12f)});
}
static void Rest(Treasures& holder, Occasion&) { holder.TakeBack(91); }

static void SlowAll(Treasures& holder, Occasion&) {
    EachFoe(holder,
            [&](Character& foe) { foe.buffs.Add(BuffNameType::SPEEDDOWN, 1, holder.fighter); });
}

// Every treasure makes it quicker, those that it had before too.
void Treasures::CountHoard() {
    static constexpr std::int32_t hoard = 93;
    const auto held = static_cast<float>(state.treasureList.size());
    if (Has(hoard)) Give(hoard, {.attackSpeed = Of(0.04f * held, 0.07f)});
}

static constexpr Treasure rows[] = {{90, {.attackSpeed = 0.15f}, {.attackSpeed = 0.05f}},
                                    {91, On::RageBegins, Hurry},
                                    {91, On::RageEnds, Rest},
                                    {92, On::RoomBegins, SlowAll}};
constinit const Family banana = rows;
