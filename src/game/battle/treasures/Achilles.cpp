#include "game/battle/fighters/Buffs.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void Sharpen(Treasures& holder, Occasion& fallen) {
    if (fallen.other->IsBrood()) return;  // there are ever more
    const float held = holder.fighter.bonuses.Of({Source::Treasure, 99}).weapon;
    holder.Give(99, {.weapon = held + 0.04f});
}

static void HurtHindered(Treasures&, Occasion& hit) {
    if (!hit.other->buffs.List().empty()) hit.more += 0.4f;
}

static void HurtWounded(Treasures&, Occasion& hit) {
    if (HealthOf(*hit.other) <= 0.5f) hit.more += 0.9f;
}

static constexpr Treasure rows[] = {{98, {.attackRange = 0.2f}},
                                    {99, On::EnemyFallen, Sharpen},
                                    {99, {}, {.weapon = 0.3f}},
                                    {100, On::Hit, HurtHindered},
                                    {101, On::Hit, HurtWounded}};
constinit const Family achilles = rows;
