#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/Moments.h"

// The skills of the legendary suits. They act like treasures, by the ids of their skills.

static constexpr float near = 20;

bool StrikeNearest(Treasures& holder, const char* summon, float distance) {
    Player& player = holder.player;
    const auto* target = player.session.Find<Character>(FoundEnemy(player, distance));
    if (target) player.summons.Call(summon, target->PublishedPlace(), target);
    return target;
}

static void ShineMoon(Treasures& holder, Occasion&) {
    static constexpr double interval = 10;  // seconds
    const double now = holder.app.loop.clock.time;
    if (!holder.player.scene.readyToBattle || now < holder.state.moonlightAt) return;
    if (StrikeNearest(holder, "Moonlight", near)) holder.state.moonlightAt = now + interval;
}

// Each critical stroke of a blade makes it quicker, up to five times.
static void SpreadWings(Treasures& holder, Occasion& hit) {
    static constexpr std::int32_t countMaxValkyrja = 5;
    std::int32_t& count = holder.state.countSetBonusValkyria;
    if (hit.type != AttackType::CRITICAL || count == countMaxValkyrja) return;
    holder.wings.Set(++count);
    holder.Give(201, {.attackSpeed = holder.setBonusInfo.value1 * static_cast<float>(count)});
}

static void CountSlash(Treasures& holder, Occasion& hit) {
    static constexpr std::int32_t everyFifth = 5;
    std::int32_t& count = holder.state.countHitDarkKnight;
    if (!TraitsOf(hit.type).blade || ++count < everyFifth) return;
    if (StrikeNearest(holder, "DarkKnightSlash", near)) count = 0;
}

static void SingAlong(Treasures& holder, Occasion&) {
    holder.Give(203, {.petAttackMultiplier = holder.setBonusInfo.value1});
}

static void Rot(Treasures& holder, Occasion&) {
    static constexpr float radius = 4.8f;
    const Player& player = holder.player;
    EachEnemy(holder, [&](Character& enemy) {
        if (InDistance(enemy.PublishedPlace() - player.PublishedPlace(),
                       radius + enemy.BodyRadius()))
            enemy.buffs.Add(BuffNameType::ROT, Rounded(holder.setBonusInfo.value1), holder.player);
    });
}

static void ShineSun(Treasures& holder, Occasion&) { StrikeNearest(holder, "Sunlight", near); }

static constexpr Treasure rows[] = {
    {200, On::FifthFrame, ShineMoon}, {201, On::Hit, SpreadWings}, {202, On::Hit, CountSlash},
    {203, On::Gained, SingAlong},     {204, On::FifthFrame, Rot},  {205, On::RageBegins, ShineSun},
    {205, On::RageTicks, ShineSun}};
constinit const Family suits = rows;
