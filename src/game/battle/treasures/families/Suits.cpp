#include <map>

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/Moments.h"

// The skills of the legendary suits, which act like treasures, and what the pets of equipment call.

// Calls that up where the nearest foe is, if one is near.
static bool StrikeNearest(Treasures& holder, const char* summon) {
    static constexpr float near = 20;
    const Character& fighter = holder.fighter;
    const auto* target = fighter.session.Find<Character>(FoundFoe(fighter, near));
    if (target) holder.summons.Call(summon, target->PublishedPlace(), target);
    return target;
}

static void ShineMoon(Treasures& holder, Occasion&) {
    static constexpr double interval = 10;  // seconds
    const double now = holder.app.loop.clock.time, next = holder.state.Note(SuitOfMoon);
    if (!holder.fighter.fighters.readyToBattle || now < next) return;
    if (StrikeNearest(holder, "Moonlight")) holder.state.Note(SuitOfMoon, now + interval);
}

// Each critical stroke of a blade makes it quicker, up to five times.
static void SpreadWings(Treasures& holder, Occasion& hit) {
    static constexpr double countMaxValkyrja = 5;
    if (hit.type != AttackType::CRITICAL) return;
    const double count = std::min(holder.state.Note(SuitOfWings) + 1, countMaxValkyrja);
    holder.Show(SuitOfWings, count);
    const float step = holder.Of(holder.setBonusInfo.value1, holder.setBonusInfo.value2);
    holder.Give(SuitOfWings, {.attackSpeed = step * static_cast<float>(count)});
}

static void CountSlash(Treasures& holder, Occasion& hit) {
    static constexpr double everyFifth = 5;
    if (!TraitsOf(hit.type).blade && !holder.IsBoss()) return;
    const double count = holder.state.Note(SuitOfKnight) + 1;
    const bool strikes = count >= everyFifth && StrikeNearest(holder, "DarkKnightSlash");
    holder.state.Note(SuitOfKnight, strikes ? 0 : count);
}

static void SingAlong(Treasures& holder, Occasion&) {
    holder.Give(SuitOfSong, {.petAttackMultiplier = holder.setBonusInfo.value1});
}

static void Rot(Treasures& holder, Occasion&) {
    Character& fighter = holder.fighter;
    const float radius = 4.8f * fighter.transform.scale.x;
    EachFoe(holder, [&](Character& foe) {
        if (InDistance(foe.PublishedPlace() - fighter.PublishedPlace(), radius + foe.BodyRadius()))
            foe.buffs.Add(BuffNameType::ROT, 1, fighter);
    });
}

static void ShineSun(Treasures& holder, Occasion&) { StrikeNearest(holder, "Sunlight"); }

static SuitInfo SuitOf(const Summon& summon) {
    const auto* treasures = summon.owner->object.Find<Treasures>();
    return treasures ? treasures->setBonusInfo : SuitInfo();
}

static Task<> Moonlight(Summon& light) {
    light.size = SuitOf(light).value2 / 100;
    light.sounds.Emit("moonlight");
    co_await light.Aim(light.size, 1);
    for (Character* foe : light.Foes(light.size)) light.Hinder(*foe, BuffNameType::STONE, 1);
}

// A cross through the whole room. It fells at once who is nearly dead.
static Task<> DarkKnightSlash(Summon& slash) {
    static constexpr float width = 0.7f, height = 50;
    slash.first = 0.75f;
    for (const float turn : {0.0f, 90.0f, 180.0f, 270.0f})
        slash.ground.push_back({Area::Box, height, width, 0, 0, turn});
    co_await slash.Wait(0.6);
    slash.sounds.Emit("normal7");
    co_await slash.Wait(0.15);
    slash.shakes.Emit();
    bool hasHit = false;
    const float weak = SuitOf(slash).value2 / 100;
    const glm::vec3 place = slash.transform.WorldPosition();
    for (Character* foe : slash.Foes(height)) {
        const auto isOn = [&](float yaw) {
            return IsInRectangle(width, height, {place, yaw}, *foe);
        };
        if (!isOn(0) && !isOn(90) && !isOn(180) && !isOn(270)) continue;
        slash.Hit(*foe, HealthOf(*foe) < weak ? AttackType::MAX : AttackType::DARKKNIGHTSLASH);
        hasHit = true;
    }
    if (hasHit && slash.owner->IsPlayer()) slash.holds.Emit(0.2);
}

static Task<> Sunlight(Summon& light) {
    light.size = light.Of(1, 1.2f);
    light.sounds.Emit("light13");
    co_await light.Aim(4 * light.size, 0.75f);
    for (int left = 5; left > 0; --left) {
        light.Strike(4 * light.size, AttackType::TRUESUNLIGHT);
        co_await light.Wait(0.4);
    }
}

static Task<> MoonPetCircle(Summon& circle) {
    circle.sounds.Emit("light8");
    co_await circle.Wait(0.2);
    for (Character* each : circle.Friends(4)) circle.Cure(*each, 0.1f);
}

// Its pet leads it round.
static Task<> BeamLinneaPet(Summon& beam) {
    static constexpr float timePreAttack = 0.65f;
    static constexpr double timeAttacking = 2.25, damageInterval = 1.2;
    static constexpr float width = 0.35f, height = 50;
    std::map<Character*, double> lastHitTime;
    beam.reach = height / 2;  // out of everybody's sight
    beam.sounds.Emit("light12");
    const Area lane{Area::Box, height, width};
    co_await beam.Aim(lane, timePreAttack);
    for (; beam.Age() <= timePreAttack + timeAttacking; co_await NextFrame(beam.app.loop))
        for (Character* foe : beam.Foes(height)) {
            const auto hit = lastHitTime.find(foe);
            const bool canHit =
                hit == lastHitTime.end() || beam.Age() >= hit->second + damageInterval;
            if (!canHit || !IsInRectangle(width, height, beam.transform, *foe)) continue;
            lastHitTime[foe] = beam.Age();
            beam.Hit(*foe, AttackType::PETLINNEA);
        }
}

static constexpr NamedScript summons[] = {{"Moonlight", Moonlight},
                                          {"DarkKnightSlash", DarkKnightSlash},
                                          {"Sunlight", Sunlight},
                                          {"MoonPetCircle", MoonPetCircle},
                                          {"BeamLinneaPet", BeamLinneaPet}};

static float SlashStrength(const Treasures& holder) { return holder.setBonusInfo.value1 / 100; }
static float SunStrength(const Treasures& holder) { return holder.setBonusInfo.value2 / 100; }

static constexpr FamilyBlow blows[] = {{AttackType::DARKKNIGHTSLASH, SlashStrength},
                                       {AttackType::TRUESUNLIGHT, SunStrength}};

// The player boss counts the attacks that it draws, whether they hit or not.
static constexpr Treasure rows[] = {{SuitOfMoon, On::FifthFrame, ShineMoon},
                                    {SuitOfWings, On::Hit, SpreadWings, Whose::Players, Turn::Late},
                                    {SuitOfWings, On::Drawn, SpreadWings, Whose::Boss},
                                    {SuitOfKnight, On::Hit, CountSlash, Whose::Players, Turn::Late},
                                    {SuitOfKnight, On::Drawn, CountSlash, Whose::Boss},
                                    {SuitOfSong, On::Gained, SingAlong},
                                    {SuitOfHalo, On::FifthFrame, Rot},
                                    {SuitOfSun, On::RageBegins, ShineSun, Turn::First},
                                    {SuitOfSun, On::RageTicks, ShineSun, Turn::First}};
extern constinit const Family SuitsFamily = {rows, summons, blows};
