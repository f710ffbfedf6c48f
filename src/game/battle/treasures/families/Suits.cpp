#include <map>

#include "engine/net/NetSession.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/TreasureEffects.h"

// The skills of complete legendary suits, which work like treasures. This file also contains the
// summons of two pets that come from equipment: a healing circle and a beam.

// Creates a summon at the nearest enemy. If the owner is a player, the enemy must also be close
// enough. Returns whether there was one.
static bool SpawnSummonAtNearestFoe(Treasures& treasures, const char* summonName) {
    static constexpr float maxDistance = 20;
    const Character& fighter = treasures.fighter;
    const auto* target = fighter.session.Find<Character>(FindNearestFoe(fighter, maxDistance));
    if (target) treasures.summons.Spawn(summonName, target->GetNetworkPosition(), target);
    return target;
}

static void SpawnMoonlight(Treasures& treasures, TriggerContext&) {
    static constexpr double interval = 10;  // seconds until moonlight can petrify enemies again
    const double now = treasures.app.loop.clock.time,
                 next = treasures.state.GetNumberStoredByTreasure(SuitOfMoon);
    if (!treasures.fighter.fighters.readyToBattle || now < next) return;
    if (SpawnSummonAtNearestFoe(treasures, "Moonlight"))
        treasures.state.SetNumberStoredByTreasure(SuitOfMoon, now + interval);
}

static void IncreaseAttackSpeedAfterCriticalHit(Treasures& treasures, TriggerContext& hit) {
    static constexpr double countMaxValkyrja = 5;
    if (hit.type != AttackType::CRITICAL) return;
    const double count =
        std::min(treasures.state.GetNumberStoredByTreasure(SuitOfWings) + 1, countMaxValkyrja);
    treasures.SyncNumberStoredByTreasure(SuitOfWings, count);
    const float step = treasures.ChooseForPlayerOrBoss(treasures.setBonusInfo.value1,
                                                       treasures.setBonusInfo.value2);
    treasures.SetTreasureBonus(SuitOfWings, {.attackSpeed = step * static_cast<float>(count)});
}

static void SpawnSlashAfterFiveHits(Treasures& treasures, TriggerContext& hit) {
    static constexpr double hitsPerSlash = 5;
    if (!GetAttackTraits(hit.type).isMeleeAttack && !treasures.IsBoss()) return;
    const double count = treasures.state.GetNumberStoredByTreasure(SuitOfKnight) + 1;
    const bool hasSpawned =
        count >= hitsPerSlash && SpawnSummonAtNearestFoe(treasures, "DarkKnightSlash");
    treasures.state.SetNumberStoredByTreasure(SuitOfKnight, hasSpawned ? 0 : count);
}

static void AddPetDamageBonus(Treasures& treasures, TriggerContext&) {
    treasures.SetTreasureBonus(SuitOfSong, {.petAttackMultiplier = treasures.setBonusInfo.value1});
}

static void ApplyRotToNearbyFoes(Treasures& treasures, TriggerContext&) {
    Character& fighter = treasures.fighter;
    const float radius = 4.8f * fighter.transform.scale.x;
    ForEachFoeOfOwner(treasures, [&](Character& foe) {
        if (IsWithinDistance(foe.GetNetworkPosition() - fighter.GetNetworkPosition(),
                             radius + foe.GetBodyRadius()))
            foe.buffs.Add(BuffNameType::ROT, 1, fighter);
    });
}

static void SpawnSunlight(Treasures& treasures, TriggerContext&) {
    SpawnSummonAtNearestFoe(treasures, "Sunlight");
}

static SuitInfo GetSuitSkillOfOwner(const Summon& summon) {
    const auto* treasures = summon.owner->object.Find<Treasures>();
    return treasures ? treasures->setBonusInfo : SuitInfo();
}

static Task<> RunMoonlight(Summon& light) {
    light.size = GetSuitSkillOfOwner(light).value2 / 100;
    light.soundRequested.Emit("moonlight");
    co_await light.TelegraphArea(light.size, 1);
    for (Character* foe : light.FindFoes(light.size))
        light.ApplyDebuff(*foe, BuffNameType::STONE, 1);
}

// A cross of four rays through the whole room. It kills enemies with little health at once.
static Task<> RunDarkKnightSlash(Summon& slash) {
    static constexpr float width = 0.7f, height = 50;
    slash.firstHitTime = 0.75f;
    for (const float yaw : {0.0f, 90.0f, 180.0f, 270.0f})
        slash.dangerAreas.push_back({HitArea::Box, height, width, 0, 0, yaw});
    co_await slash.Wait(0.6);
    slash.soundRequested.Emit("normal7");
    co_await slash.Wait(0.15);
    slash.screenShakeRequested.Emit();
    bool hasHit = false;
    const float weakHealthFraction = GetSuitSkillOfOwner(slash).value2 / 100;
    const glm::vec3 position = slash.transform.WorldPosition();
    for (Character* foe : slash.FindFoes(height)) {
        const auto isOnRay = [&](float yaw) {
            return IsInRectangle(width, height, {position, yaw}, *foe);
        };
        if (!isOnRay(0) && !isOnRay(90) && !isOnRay(180) && !isOnRay(270)) continue;
        slash.Hit(*foe, GetHealthFraction(*foe) < weakHealthFraction ? AttackType::MAX
                                                                     : AttackType::DARKKNIGHTSLASH);
        hasHit = true;
    }
    if (hasHit && slash.owner->IsPlayer()) slash.hitPauseRequested.Emit(0.2);
}

static Task<> RunSunlight(Summon& light) {
    light.size = light.ChooseForPlayerOrBoss(1, 1.2f);
    light.soundRequested.Emit("light13");
    co_await light.TelegraphArea(4 * light.size, 0.75f);
    for (int remainingHits = 5; remainingHits > 0; --remainingHits) {
        light.HitAllFoes(4 * light.size, AttackType::TRUESUNLIGHT);
        co_await light.Wait(0.4);
    }
}

static Task<> RunMoonPetCircle(Summon& circle) {
    circle.soundRequested.Emit("light8");
    co_await circle.Wait(0.2);
    for (Character* ally : circle.FindAllies(4)) circle.HealByFraction(*ally, 0.1f);
}

// The beam of a Linnea pet. The pet turns the beam while it attacks.
static Task<> RunLinneaPetBeam(Summon& beam) {
    static constexpr float timePreAttack = 0.65f;
    static constexpr double timeAttacking = 2.25, damageInterval = 1.2;
    static constexpr float width = 0.35f, height = 50;
    std::map<Character*, double> lastHitTime;
    beam.beamLength = height / 2;  // the rest would be outside the screen
    beam.soundRequested.Emit("light12");
    const HitArea lane{HitArea::Box, height, width};
    co_await beam.TelegraphArea(lane, timePreAttack);
    for (; beam.GetAge() <= timePreAttack + timeAttacking; co_await NextFrame(beam.app.loop))
        for (Character* foe : beam.FindFoes(height)) {
            const auto hit = lastHitTime.find(foe);
            const bool canHit =
                hit == lastHitTime.end() || beam.GetAge() >= hit->second + damageInterval;
            if (!canHit || !IsInRectangle(width, height, beam.transform, *foe)) continue;
            lastHitTime[foe] = beam.GetAge();
            beam.Hit(*foe, AttackType::PETLINNEA);
        }
}

static constexpr NamedSummonScript summons[] = {{"Moonlight", RunMoonlight},
                                                {"DarkKnightSlash", RunDarkKnightSlash},
                                                {"Sunlight", RunSunlight},
                                                {"MoonPetCircle", RunMoonPetCircle},
                                                {"BeamLinneaPet", RunLinneaPetBeam}};

static float GetSlashDamageMultiplier(const Treasures& treasures) {
    return treasures.setBonusInfo.value1 / 100;
}
static float GetSunlightDamageMultiplier(const Treasures& treasures) {
    return treasures.setBonusInfo.value2 / 100;
}

static constexpr DamageMultiplier damageMultipliers[] = {
    {AttackType::DARKKNIGHTSLASH, GetSlashDamageMultiplier},
    {AttackType::TRUESUNLIGHT, GetSunlightDamageMultiplier}};

// Some of these effects depend on hits. If the owner is the PlayerBoss, each attack counts as a hit
// as soon as it is chosen, whether or not it hits.
static constexpr TreasureEffect rows[] = {
    {SuitOfMoon, TreasureTrigger::EachFifthFrame, SpawnMoonlight},
    {SuitOfWings, TreasureTrigger::Hit, IncreaseAttackSpeedAfterCriticalHit, OwnerFilter::Players,
     TriggerOrder::Late},
    {SuitOfWings, TreasureTrigger::BossAttackChosen, IncreaseAttackSpeedAfterCriticalHit,
     OwnerFilter::Boss},
    {SuitOfKnight, TreasureTrigger::Hit, SpawnSlashAfterFiveHits, OwnerFilter::Players,
     TriggerOrder::Late},
    {SuitOfKnight, TreasureTrigger::BossAttackChosen, SpawnSlashAfterFiveHits, OwnerFilter::Boss},
    {SuitOfSong, TreasureTrigger::TreasureGained, AddPetDamageBonus},
    {SuitOfHalo, TreasureTrigger::EachFifthFrame, ApplyRotToNearbyFoes},
    {SuitOfSun, TreasureTrigger::RageBegins, SpawnSunlight, TriggerOrder::First},
    {SuitOfSun, TreasureTrigger::RageTicks, SpawnSunlight, TriggerOrder::First}};
extern constinit const TreasureFamily SuitsFamily = {rows, summons, damageMultipliers};
