#include "game/battle/treasures/Moments.h"

// These cost health, and never the last of it.
static void Pay(Treasures& holder, Occasion&) {
    Player& player = holder.player;
    const std::int32_t price = player.attribute.final.hpMax / 20;
    player.Take(std::max(std::min(price, player.hpState.Get().hp - 1), 0), player.net.Id());
}

static void WeakenAll(Treasures& holder, Occasion&) {
    Player& player = holder.player;
    const std::vector<Ref<Character>>& enemies = player.scene.listEnemy;
    if (!enemies.empty() && enemies.front())
        player.buffs.Add(BuffNameType::DEFENSEDOWN, 1, *enemies.front());
    EachEnemy(holder,
              [&](Character& enemy) { enemy.buffs.Add(BuffNameType::DEFENSEDOWN, 1, player); });
}

static constexpr Treasure rows[] = {
    {86, On::Gained, Pay}, {87, On::RoomBegins, WeakenAll},
    {88, On::Gained, Pay}, {88, {.petAttackSpeed = 0.25f}},
    {89, On::Gained, Pay}, {89, {.attack = 0.15f, .petAttackMultiplier = 0.5f}}};
constinit const Family death = rows;
