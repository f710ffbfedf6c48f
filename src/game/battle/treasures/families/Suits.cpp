#include <map>

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/TreasureEffects.h"

// The skills of complete legendary suits, which work like treasures, and the summons of pets that
// belong to the equipment.

// Creates a summon at the nearest enemy that is close enough. Returns whether there was one.
static bool StrikeNearest(Treasures& holder, const char* summon) {
    static constexpr float near = 20;
    const Character& fighter = holder.fighter;
    const auto* target = fighter.session.Find<Character>(FindNearestFoe(fighter, near));
    if (target) holder.summons.Spawn(summon, target->GetNetworkPosition(), target);
    return target;
}

static void ShineMoon(Treasures& holder, TriggerContext&) {
    static constexpr double interval = 10;  // seconds
    const double now = holder.app.loop.clock.time, next = holder.state.GetValue(SuitOfMoon);
    if (!holder.fighter.fighters.readyToBattle || now < next) return;
    if (StrikeNearest(holder, "Moonlight")) holder.state.SetValue(SuitOfMoon, now + interval);
}

// Each critical melee hit increases the attack speed, up to five times.
static void SpreadWings(Treasures& holder, TriggerContext& hit) {
    static constexpr double countMaxValkyrja = 5;
    if (hit.type != AttackType::CRITICAL) return;
    const double count = std::min(holder.state.GetValue(SuitOfWings) + 1, countMaxValkyrja);
    holder.SyncValue(SuitOfWings, count);
    const float step = holder.PickByOwner(holder.setBonusInfo.value1, holder.setBonusInfo.value2);
    holder.SetBonus(SuitOfWings, {.attackSpeed = step * static_cast<float>(count)});
}

static void CountSlash(Treasures& holder, TriggerContext& hit) {
    static constexpr double everyFifth = 5;
    if (!TraitsOf(hit.type).blade && !holder.IsBoss()) return;
    const double count = holder.state.GetValue(SuitOfKnight) + 1;
    const bool strikes = count >= everyFifth && StrikeNearest(holder, "DarkKnightSlash");
    holder.state.SetValue(SuitOfKnight, strikes ? 0 : count);
}

static void SingAlong(Treasures& holder, TriggerContext&) {
    holder.SetBonus(SuitOfSong, {.petAttackMultiplier = holder.setBonusInfo.value1});
}

static void Rot(Treasures& holder, TriggerContext&) {
    Character& fighter = holder.fighter;
    const float radius = 4.8f * fighter.transform.scale.x;
    EachFoe(holder, [&](Character& foe) {
        if (InDistance(foe.GetNetworkPosition() - fighter.GetNetworkPosition(),
                       radius + foe.BodyRadius()))
            foe.buffs.Add(BuffNameType::ROT, 1, fighter);
    });
}

static void ShineSun(Treasures& holder, TriggerContext&) { StrikeNearest(holder, "Sunlight"); }

static SuitInfo SuitOf(const Summon& summon) {
    const auto* treasures = summon.owner->object.Find<Treasures>();
    return treasures ? treasures->setBonusInfo : SuitInfo();
}

static Task<> Moonlight(Summon& light) {
    light.size = SuitOf(light).value2 / 100;
    light.soundPlayed.Emit("moonlight");
    co_await light.TelegraphArea(light.size, 1);
    for (Character* foe : light.Foes(light.size)) light.ApplyDebuff(*foe, BuffNameType::STONE, 1);
}

// A cross of four rays through the whole room. It kills enemies with little health at once.
static Task<> DarkKnightSlash(Summon& slash) {
    static constexpr float width = 0.7f, height = 50;
    slash.firstHitTime = 0.75f;
    for (const float turn : {0.0f, 90.0f, 180.0f, 270.0f})
        slash.dangerAreas.push_back({HitArea::Box, height, width, 0, 0, turn});
    co_await slash.Wait(0.6);
    slash.soundPlayed.Emit("normal7");
    co_await slash.Wait(0.15);
    slash.screenShaken.Emit();
    bool hasHit = false;
    const float weak = SuitOf(slash).value2 / 100;
    const glm::vec3 place = slash.transform.WorldPosition();
    for (Character* foe : slash.Foes(height)) {
        const auto isOn = [&](float yaw) {
            return IsInRectangle(width, height, {place, yaw}, *foe);
        };
        if (!isOn(0) && !isOn(90) && !isOn(180) && !isOn(270)) continue;
        slash.Hit(*foe,
                  GetHealthFraction(*foe) < weak ? AttackType::MAX : AttackType::DARKKNIGHTSLASH);
        hasHit = true;
    }
    if (hasHit && slash.owner->IsPlayer()) slash.hitPaused.Emit(0.2);
}

static Task<> Sunlight(Summon& light) {
    light.size = light.PickByOwner(1, 1.2f);
    light.soundPlayed.Emit("light13");
    co_await light.TelegraphArea(4 * light.size, 0.75f);
    for (int left = 5; left > 0; --left) {
        light.HitAllFoes(4 * light.size, AttackType::TRUESUNLIGHT);
        co_await light.Wait(0.4);
    }
}

static Task<> MoonPetCircle(Summon& circle) {
    circle.soundPlayed.Emit("light8");
    co_await circle.Wait(0.2);
    for (Character* each : circle.Friends(4)) circle.HealByFraction(*each, 0.1f);
}

// A beam. Its pet turns it while it attacks.
static Task<> BeamLinneaPet(Summon& beam) {
    static constexpr float timePreAttack = 0.65f;
    static constexpr double timeAttacking = 2.25, damageInterval = 1.2;
    static constexpr float width = 0.35f, height = 50;
    std::map<Character*, double> lastHitTime;
    beam.beamLength = height / 2;  // the rest would be outside the screen
    beam.soundPlayed.Emit("light12");
    const HitArea lane{HitArea::Box, height, width};
    co_await beam.TelegraphArea(lane, timePreAttack);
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

static constexpr DamageMultiplier blows[] = {{AttackType::DARKKNIGHTSLASH, SlashStrength},
                                             {AttackType::TRUESUNLIGHT, SunStrength}};

// For the PlayerBoss, attacks count when they are chosen, whether or not they hit.
static constexpr TreasureEffect rows[] = {
    {SuitOfMoon, TreasureTrigger::FifthFrame, ShineMoon},
    {SuitOfWings, TreasureTrigger::Hit, SpreadWings, OwnerFilter::Players, TriggerOrder::Late},
    {SuitOfWings, TreasureTrigger::BossAttackChosen, SpreadWings, OwnerFilter::Boss},
    {SuitOfKnight, TreasureTrigger::Hit, CountSlash, OwnerFilter::Players, TriggerOrder::Late},
    {SuitOfKnight, TreasureTrigger::BossAttackChosen, CountSlash, OwnerFilter::Boss},
    {SuitOfSong, TreasureTrigger::Gained, SingAlong},
    {SuitOfHalo, TreasureTrigger::FifthFrame, Rot},
    {SuitOfSun, TreasureTrigger::RageBegins, ShineSun, TriggerOrder::First},
    {SuitOfSun, TreasureTrigger::RageTicks, ShineSun, TriggerOrder::First}};
extern constinit const TreasureFamily SuitsFamily = {rows, summons, blows};
