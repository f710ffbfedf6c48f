#include "game/battle/fighters/Buffs.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void Burn(Treasures& holder, Occasion& hit) {
    const float share = holder.Has(67) ? 0.035f : 0.02f;
    const std::int32_t least = holder.IsBoss() ? 1 : 0;
    const std::int32_t heat = ShareOf(holder.fighter.attribute.final.attack, share);
    hit.other->buffs.Add(BuffNameType::FIRE, std::max(heat, least), holder.fighter);
}

static void HurtBurning(Treasures&, Occasion& hit) {
    if (hit.other->buffs.Find(BuffNameType::FIRE)) hit.more += 0.3f;
}

// Up to four times, until it walks.
static void Quicken(Treasures& holder, Occasion&) {
    const float held = holder.fighter.bonuses.Of({Source::Treasure, 69}).attackSpeed;
    const float step = holder.Of(0.3f, 0.12f);
    if (held < 3.5f * step) holder.Give(69, {.attackSpeed = held + step});
}

static void Slacken(Treasures& holder, Occasion&) { holder.TakeBack(69); }

static constexpr Treasure rows[] = {{66, On::Hit, Burn},
                                    {68, On::Hit, HurtBurning},
                                    {69, On::Hit, Quicken},
                                    {69, On::Walking, Slacken}};
constinit const Family fire = rows;
