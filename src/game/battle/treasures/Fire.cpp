#include "game/battle/treasures/Moments.h"

static void Burn(Treasures& holder, Occasion& hit) {
    const float share = holder.Has(67) ? 0.035f : 0.02f;
    hit.other->buffs.Add(BuffNameType::FIRE, ShareOf(holder.player.attribute.final.attack, share),
                         holder.player);
}

static void HurtBurning(Treasures&, Occasion& hit) {
    if (hit.other->buffs.Find(BuffNameType::FIRE)) hit.more += 0.3f;
}

// Up to four times, until it walks.
static void Quicken(Treasures& holder, Occasion&) {
    const float held = holder.player.bonuses.Of({Source::Treasure, 69}).attackSpeed;
    if (held < 1.1f) holder.Give(69, {.attackSpeed = held + 0.3f});
}

static void Slacken(Treasures& holder, Occasion&) { holder.TakeBack(69); }

static constexpr Treasure rows[] = {{66, On::Hit, Burn},
                                    {68, On::Hit, HurtBurning},
                                    {69, On::Hit, Quicken},
                                    {69, On::Walking, Slacken}};
constinit const Family fire = rows;
