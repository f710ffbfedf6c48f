#include "game/battle/treasures/Moments.h"

static void Sharpen(Treasures& holder, Occasion& fallen) {
    if (fallen.other->IsBrood()) return;  // there are ever more
    const float held = holder.fighter.bonuses.Of({Source::Treasure, Merits}).weapon;
    holder.Give(Merits, {.weapon = held + 0.04f});
}

static void HurtHindered(Treasures&, Occasion& hit) {
    if (!hit.other->buffs.List().empty()) hit.more += 0.4f;
}

static void HurtWounded(Treasures&, Occasion& hit) {
    if (HealthOf(*hit.other) <= 0.5f) hit.more += 0.9f;
}

static constexpr Treasure rows[] = {{HerosHeel, {.attackRange = 0.2f}},
                                    {Merits, On::EnemyFallen, Sharpen},
                                    {Merits, {}, {.weapon = 0.3f}},
                                    {WeakMoment, On::Hit, HurtHindered, Turn::First},
                                    {LastPush, On::Hit, HurtWounded, Turn::First}};
extern constinit const Family AchillesFamily = {rows};
