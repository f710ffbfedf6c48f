#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Summon.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

// The skills of the legendary suits. They act like treasures, by the ids of their skills.

static constexpr float near = 20;

bool StrikeNearest(Treasures& holder, const char* summon, float distance) {
    const Character& fighter = holder.fighter;
    const auto* target = fighter.session.Find<Character>(FoundFoe(fighter, distance));
    if (target) holder.summons.Call(summon, target->PublishedPlace(), target);
    return target;
}

static void ShineMoon(Treasures& holder, Occasion&) {
    static constexpr double interval = 10;  // seconds
    const double now = holder.app.loop.clock.time;
    if (!holder.fighter.fighters.readyToBattle || now < holder.state.moonlightAt) return;
    if (StrikeNearest(holder, "Moonlight", near)) holder.state.moonlightAt = now + interval;
}

// Each critical stroke of a blade makes it quicker, up to five times.
static void SpreadWings(Treasures& holder, Occasion& hit) {
    static constexpr std::int32_t countMaxValkyrja = 5;
    std::int32_t& count = holder.state.countSetBonusValkyria;
    if (hit.type != AttackType::CRITICAL || count == countMaxValkyrja) return;
    holder.wings.Set(++count);
    const float step = holder.Of(holder.setBonusInfo.value1, holder.setBonusInfo.value2);
    holder.Give(201, {.attackSpeed = step * static_cast<float>(count)});
}

static void CountSlash(Treasures& holder, Occasion& hit) {
    static constexpr std::int32_t everyFifth = 5;
    std::int32_t& count = holder.state.countHitDarkKnight;
    if ((!TraitsOf(hit.type).blade && !holder.IsBoss()) || ++count < everyFifth) return;
    if (StrikeNearest(holder, "DarkKnightSlash", near)) count = 0;
}

static void SingAlong(Treasures& holder, Occasion&) {
    holder.Give(203, {.petAttackMultiplier = holder.setBonusInfo.value1});
}

static void Rot(Treasures& holder, Occasion&) {
    Character& fighter = holder.fighter;
    const float radius = 4.8f * fighter.transform.scale.x;
    EachFoe(holder, [&](Character& foe) {
        if (InDistance(foe.PublishedPlace() - fighter.PublishedPlace(), radius + foe.BodyRadius()))
            foe.buffs.Add(BuffNameType::ROT, Rounded(holder.setBonusInfo.value1), fighter);
    });
}

static void ShineSun(Treasures& holder, Occasion&) { StrikeNearest(holder, "Sunlight", near); }

// The player boss counts the attacks that it draws, whether they hit or not.
static constexpr Treasure rows[] = {{200, On::FifthFrame, ShineMoon},
                                    {201, On::Hit, SpreadWings, Whose::Players},
                                    {201, On::Drawn, SpreadWings, Whose::Boss},
                                    {202, On::Hit, CountSlash, Whose::Players},
                                    {202, On::Drawn, CountSlash, Whose::Boss},
                                    {203, On::Gained, SingAlong},
                                    {204, On::FifthFrame, Rot},
                                    {205, On::RageBegins, ShineSun},
                                    {205, On::RageTicks, ShineSun}};
constinit const Family suits = rows;
