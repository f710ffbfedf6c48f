#include "game/battle/fighters/SummonScripts.h"

#include <algorithm>
#include <map>

#include "engine/core/Rounding.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Summon.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/Treasures.h"

// Of treasures

// Drifts after a foe, and collapses on the first one that it meets.
static Task<> BlackHole(Summon& hole) {
    static constexpr float bossReach = 2;             // whatever its size
    static constexpr float step = 0.06f, homing = 2;  // units and degrees a frame
    static constexpr double grown = 0.3, latest = 5;  // seconds
    const float full = hole.Has(61) ? hole.Of(1, 1.33f) : hole.Of(0.7f, 1);
    hole.transform.position.y = 1.4f;
    hole.sounds.Emit("dark21");
    while (hole.Age() < latest) {
        hole.size = full * static_cast<float>(std::min(1.0, hole.Age() / grown));
        hole.transform.position += hole.transform.Ahead() * step;
        if (hole.target) RotateToFollow(hole.transform, hole.target->transform, homing);
        if (hole.Age() >= grown && !hole.Foes(hole.Of(hole.size, bossReach)).empty()) break;
        co_await NextFrame(hole.app.loop);
    }
    hole.sounds.Emit("dark23");
    co_await hole.Grow(1.5f * hole.size, 0.3);
    hole.sounds.Emit("dark22");
    co_await hole.Grow(0, 0.2);
    hole.owner->object.Find<Summons>()->Make("BlackHoleBurst", hole.transform);
}

static Task<> BlackHoleBurst(Summon& burst) {
    const bool strikesAgain = burst.Has(60), isLarge = strikesAgain && burst.Has(61);
    burst.size = isLarge ? burst.Of(2, 2.4f) : burst.Of(1.5f, 2);
    burst.transform.position.y = burst.size;
    for (int left = isLarge ? 3 : strikesAgain ? 2 : 1; left > 0; --left) {
        burst.sounds.Emit("ice8");
        burst.bursts.Emit();
        burst.Strike(burst.size, AttackType::BLACKHOLE);
        co_await burst.Wait(0.75);
    }
}

static Task<> Tyrfing(Summon& sword) {
    const int level = sword.Has(65) ? 4 : sword.Has(64) ? 3 : sword.Has(63) ? 2 : 1;
    sword.size = level == 4 ? 4 : 2;
    sword.sounds.Emit(level > 2 ? "fire14" : "fire16");
    co_await sword.Wait(0.3);
    for (int left = level > 2 ? 3 : 1; left > 0; --left) {
        sword.Strike(0.9f * sword.size, AttackType::TYRFING);
        co_await sword.Wait(0.6);
    }
}

// The player boss's, which stays if it is strong.
static Task<> DevilSword(Summon& sword) {
    static constexpr float width = 0.3f, rest = 0.6f;
    const bool stays = sword.Has(64);
    sword.size = sword.Has(65) ? 6 : 4;
    sword.sounds.Emit(stays ? "fire14" : "fire16");
    co_await sword.Aim({Area::Circle, width * sword.size}, 0.8f);
    for (int left = stays ? 6 : 1; left > 0; --left) {
        sword.Strike(width * sword.size, AttackType::TYRFING);
        co_await sword.Wait(rest);
    }
}

// Likewise, one of three.
static Task<> VFXThunderPlayerBoss(Summon& bolt) {
    bolt.size = 1.5f;
    bolt.sounds.Emit("wind3");
    co_await bolt.Aim({Area::Circle, bolt.size}, 0.6f);
    bolt.sounds.Emit("Impact");
    bolt.Strike(bolt.size, AttackType::THUNDER);
}

static Task<> ThunderVFX(Summon& bolt) {
    if (bolt.Has(73)) bolt.size = 1.6f;
    bolt.sounds.Emit("Impact");
    co_await bolt.Wait(0.2);
    if (bolt.target && !bolt.target->IsDead()) bolt.Hit(*bolt.target, AttackType::THUNDER);
}

static Task<> Egg(Summon& egg) {
    egg.size = egg.Has(109) ? egg.Of(2, 4) : egg.Of(1.5f, 3);
    co_await egg.Aim({Area::Circle, 1.5f * egg.size}, 1);
    egg.sounds.Emit("fire17");
    egg.Strike(1.5f * egg.size, AttackType::MOUNTEGG);
}

// Goes along while its owner draws breath, and burns whoever is in front then. The better the
// armour, the hotter it is.
static Task<> FireBirdBreath(Summon& breath) {
    static constexpr float angle = 100;
    breath.size = breath.Of(1, 1.5f);
    const float reach = 10 * breath.size;
    breath.ground = {{Area::Fan, reach, angle}};
    breath.first = 1;
    breath.sounds.Emit("dark2");
    for (; breath.Age() < 0.5; co_await NextFrame(breath.app.loop)) {
        breath.transform.position = breath.owner->transform.WorldPosition();
        breath.transform.SetYaw(breath.owner->transform.Yaw());
    }
    breath.sounds.Emit("fire7");
    co_await breath.Wait(0.5);
    const int armour = breath.owner->attribute.final.defense - 100;
    for (Character* foe : breath.Foes(reach))
        if (IsInUmbrella(breath.transform, *foe, angle, reach))
            breath.Hinder(*foe, BuffNameType::FIRE, std::max(Rounded(armour * 0.6), 10));
}

// Of pets

static constexpr float bossPetAims = 0.8f;  // seconds: it is seen coming

static Task<> DeathWave(Summon& wave) {
    wave.sounds.Emit("water5");
    co_await wave.Aim({Area::Circle, 8}, wave.Of(0.2f, bossPetAims));
    wave.Strike(8, AttackType::PETDEATH);
}

static Task<> SickleSlash(Summon& slash) {
    slash.sounds.Emit("normal8");
    co_await slash.Aim({Area::Circle, 6}, slash.Of(0.1f, bossPetAims));
    slash.Strike(6, AttackType::PETSICKLE);
}

static Task<> MoonPetCircle(Summon& circle) {
    circle.sounds.Emit("light8");
    co_await circle.Wait(0.2);
    for (Character* each : circle.Friends(4)) circle.Cure(*each, 0.1f);
}

// Smells of roses to friends only.
static Task<> UnicornPetCloud(Summon& cloud) {
    static constexpr double grows = 1, poisonsEvery = 0.48, curesEvery = 2;  // seconds
    const double lasts = cloud.Of(2, 8);
    const std::int32_t poison = cloud.Has(133) ? 11 : 8;
    const float width = cloud.Has(133) ? cloud.Of(12, 16) : cloud.Of(8, 12);
    double poisonsAt = poisonsEvery, curesAt = cloud.Has(131) ? 1 : lasts;
    cloud.sounds.Emit("fart" + std::to_string(cloud.turn % 3 + 1));
    for (; cloud.Age() < lasts; co_await NextFrame(cloud.app.loop)) {
        const float left = 1 - static_cast<float>(std::min(1.0, cloud.Age() / grows));
        cloud.size = width * (1 - left * left);
        cloud.ground = {{Area::Circle, cloud.size / 2}};
        if (cloud.Age() >= poisonsAt) {
            poisonsAt += poisonsEvery;
            for (Character* foe : cloud.Foes(cloud.size / 2))
                cloud.Hinder(*foe, BuffNameType::POISON, poison);
        }
        if (cloud.Age() < curesAt) continue;
        curesAt += curesEvery;
        for (Character* each : cloud.Friends(width / 2)) cloud.Cure(*each, 0.005f);
    }
}

// Its pet leads it round.
static Task<> BeamLinneaPet(Summon& beam) {
    static constexpr float timePreAttack = 0.65f;
    static constexpr double timeAttacking = 2.25, damageInterval = 1.2;
    static constexpr float width = 0.35f, height = 50;
    std::map<Character*, double> lastHitTime;
    beam.reach = height / 2;  // out of everybody's sight
    beam.sounds.Emit("light12");
    co_await beam.Aim({Area::Box, height, width}, timePreAttack);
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

// Of suits

static SuitInfo SuitOf(const Summon& summon) {
    const auto* treasures = summon.owner->object.Find<Treasures>();
    return treasures ? treasures->setBonusInfo : SuitInfo();
}

static Task<> Moonlight(Summon& light) {
    light.size = SuitOf(light).value2 / 100;
    light.sounds.Emit("moonlight");
    co_await light.Aim({Area::Circle, light.size}, 1);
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
    const float weak = SuitOf(slash).value2 / 100;
    const glm::vec3 place = slash.transform.WorldPosition();
    for (Character* foe : slash.Foes(height)) {
        const auto isOn = [&](float yaw) {
            return IsInRectangle(width, height, {place, yaw}, *foe);
        };
        if (!isOn(0) && !isOn(90) && !isOn(180) && !isOn(270)) continue;
        const float health = static_cast<float>(foe->hpState.Get().hp) /
                             static_cast<float>(foe->attribute.final.hpMax);
        slash.Hit(*foe, health < weak ? AttackType::MAX : AttackType::DARKKNIGHTSLASH);
    }
}

static Task<> Sunlight(Summon& light) {
    light.size = light.Of(1, 1.2f);
    light.sounds.Emit("light13");
    co_await light.Aim({Area::Circle, 4 * light.size}, 0.75f);
    for (int left = 5; left > 0; --left) {
        light.Strike(4 * light.size, AttackType::TRUESUNLIGHT);
        co_await light.Wait(0.4);
    }
}

using Script = Task<> (*)(Summon&);
static const std::map<std::string_view, Script> scripts = {
    {"BlackHole", BlackHole},
    {"BlackHoleBurst", BlackHoleBurst},
    {"Tyrfing", Tyrfing},
    {"DevilSword", DevilSword},
    {"DevilSwordShort", DevilSword},
    {"ThunderVFX", ThunderVFX},
    {"VFXThunderPlayerBoss", VFXThunderPlayerBoss},
    {"Egg", Egg},
    {"FireBirdBreath", FireBirdBreath},
    {"DeathWave", DeathWave},
    {"SickleSlash", SickleSlash},
    {"MoonPetCircle", MoonPetCircle},
    {"UnicornPetCloud", UnicornPetCloud},
    {"BeamLinneaPet", BeamLinneaPet},
    {"Moonlight", Moonlight},
    {"DarkKnightSlash", DarkKnightSlash},
    {"Sunlight", Sunlight},
};

bool HasScript(std::string_view name) { return scripts.contains(name); }
Script ScriptOf(std::string_view name) { return scripts.at(name); }
