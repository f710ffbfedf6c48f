#include "game/battle/treasures/TreasureEffects.h"

// A cloud that poisons enemies. With the treasure RoseScent it also heals friends.
static Task<> UnicornPetCloud(Summon& cloud) {
    static constexpr double grows = 1, poisonsEvery = 0.48, curesEvery = 2;  // seconds
    const double lasts = cloud.PickByOwner(2, 8);
    const std::int32_t poison = cloud.Has(WideRainbow) ? 11 : 8;
    const float width =
        cloud.Has(WideRainbow) ? cloud.PickByOwner(12, 16) : cloud.PickByOwner(8, 12);
    double poisonsAt = poisonsEvery, curesAt = cloud.Has(RoseScent) ? 1 : lasts;
    cloud.soundPlayed.Emit("fart" + std::to_string(cloud.sequenceIndex % 3 + 1));
    for (; cloud.Age() < lasts; co_await NextFrame(cloud.app.loop)) {
        const float left = 1 - static_cast<float>(std::min(1.0, cloud.Age() / grows));
        cloud.size = width * (1 - left * left);
        cloud.dangerAreas = {{HitArea::Circle, cloud.size / 2}};
        if (cloud.Age() >= poisonsAt) {
            poisonsAt += poisonsEvery;
            for (Character* foe : cloud.Foes(cloud.size / 2))
                cloud.ApplyDebuff(*foe, BuffNameType::POISON, poison);
        }
        if (cloud.Age() < curesAt) continue;
        curesAt += curesEvery;
        for (Character* each : cloud.Friends(width / 2)) cloud.HealByFraction(*each, 0.005f);
    }
}

static constexpr NamedScript summons[] = {{"UnicornPetCloud", UnicornPetCloud}};

static constexpr TreasureEffect rows[] = {{LightStomach,
                                           {.weapon = 0.1f, .petAttackSpeed = 0.12f},
                                           {.weapon = 0.1f, .petAttackSpeed = 0.03f}}};
extern constinit const TreasureFamily UnicornFamily = {rows, summons};
