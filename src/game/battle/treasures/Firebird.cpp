#include "game/battle/treasures/Moments.h"

static void Block(Treasures& holder, Occasion&) {
    if (holder.Has(134)) ++holder.state.blockTimes;
}

static void Breathe(Treasures& holder, Occasion&) {
    holder.player.summons.Call("FireBirdBreath", holder.player.PublishedPlace());
}

// The weaker it is, the harder it strikes.
static void Smoulder(Treasures& holder, Occasion&) {
    holder.Give(135, {.attack = 0.55f * (1 - HealthOf(holder.player))});
}

// Once, it rises from near death, and burns for it.
static void Rise(Treasures& holder, Occasion&) {
    static constexpr double seconds = 12;
    Player& player = holder.player;
    const std::vector<Ref<Character>>& enemies = player.scene.listEnemy;
    if (holder.state.hasUsedTreasure137 || HealthOf(player) > 0.15f) return;
    if (enemies.empty() || !enemies.front()) return;
    holder.state.hasUsedTreasure137 = true;
    const std::int32_t most = player.attribute.final.hpMax;
    player.Heal(most, player.net.Id());
    player.buffs.Add(BuffNameType::FIRE, (most * 17 + 99) / 100, *enemies.front());
    holder.Give(137, {.speed = 999, .attackSpeed = 1.2f}, holder.app.loop.clock.time + seconds);
}

static constexpr Treasure rows[] = {
    {134, On::RageBegins, Breathe}, {134, On::RageEnds, Breathe},
    {135, On::Gained, Smoulder},    {135, On::HealthChanged, Smoulder},
    {136, On::RageBegins, Block},   {136, On::RageEnds, Block},
    {137, On::Gained, Rise},        {137, On::HealthLost, Rise}};
constinit const Family firebird = rows;
