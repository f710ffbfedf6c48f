#include "game/battle/treasures/Moments.h"

static void Burn(Treasures& holder, Occasion& hit) {
    const float share = holder.Has(Bonfire) ? 0.035f : 0.02f;
    const std::int32_t least = holder.IsBoss() ? 1 : 0;
    const std::int32_t heat = ShareOf(holder.fighter.attribute.final.attack, share);
    hit.other->buffs.Add(BuffNameType::FIRE, std::max(heat, least), holder.fighter);
}

static void HurtBurning(Treasures&, Occasion& hit) {
    if (hit.other->buffs.Find(BuffNameType::FIRE)) hit.more += 0.3f;
}

// Up to four times, until it walks.
static void Quicken(Treasures& holder, Occasion&) {
    const float held = holder.fighter.bonuses.Of({Source::Treasure, Wildfire}).attackSpeed;
    const float step = holder.Of(0.3f, 0.12f);
    if (held < 3.5f * step) holder.Give(Wildfire, {.attackSpeed = held + step});
}

static constexpr Treasure rows[] = {{HandWarmer, On::Hit, Burn},
                                    {HotIron, On::Hit, HurtBurning, Turn::First},
                                    {Wildfire, On::Hit, Quicken, Turn::Late},
                                    {Wildfire, On::Walking, TakeBack<Wildfire>}};
extern constinit const Family FireFamily = {rows};
