#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Summon.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void Block(Treasures& holder, Occasion&) {
    if (holder.Has(134)) holder.state.blockTimes += holder.IsBoss() ? 2 : 1;
}

static void Breathe(Treasures& holder, Occasion&) {
    if (holder.fighter.IsDead()) return;
    holder.summons.Call("FireBirdBreath", holder.fighter.PublishedPlace());
}

// The weaker it is, the harder it strikes.
static void Smoulder(Treasures& holder, Occasion&) {
    holder.Give(135, {.attack = 0.55f * (1 - HealthOf(holder.fighter))});
}

// Once, it rises from near death, and burns for it.
static void Rise(Treasures& holder, Occasion&) {
    static constexpr double seconds = 12;
    Character& fighter = holder.fighter;
    const std::vector<Character*> foes = FoesOf(fighter);
    if (holder.state.hasUsedTreasure137 || HealthOf(fighter) > holder.Of(0.15f, 0.12f)) return;
    if (foes.empty() || fighter.buffs.Find(BuffNameType::FIREBIRD)) return;
    holder.state.hasUsedTreasure137 = true;
    const std::int32_t most = fighter.attribute.final.hpMax;
    const std::int64_t heat = std::int64_t(most) * (holder.IsBoss() ? 21 : 17);  // percent
    fighter.Heal(most, fighter.net.Id());
    fighter.buffs.Add(BuffNameType::FIRE, static_cast<std::int32_t>((heat + 99) / 100), *foes[0]);
    if (holder.IsBoss()) fighter.buffs.Add(BuffNameType::FIREBIRD, 1, *foes[0]);
    holder.Give(137, {.speed = 999, .attackSpeed = holder.Of(1.2f, 0.4f)},
                holder.app.loop.clock.time + seconds);
}

static constexpr Treasure rows[] = {
    {134, On::RageBegins, Breathe}, {134, On::RageEnds, Breathe},
    {135, On::Gained, Smoulder},    {135, On::HealthChanged, Smoulder},
    {136, On::RageBegins, Block},   {136, On::RageEnds, Block},
    {137, On::Gained, Rise},        {137, On::HealthLost, Rise}};
constinit const Family firebird = rows;
