#include "game/battle/treasures/TreasureEffects.h"

// A cloud that poisons enemies. With the treasure RoseScent it also heals fighters on its owner's
// side.
static Task<> RunPetCloud(Summon& cloud) {
    static constexpr double growSeconds = 1, shrinkSeconds = 0.4;
    static constexpr double poisonInterval = 0.48, healInterval = 2;  // seconds
    const double duration = cloud.ChooseForPlayerOrBoss(2, 8);
    const std::int32_t poison = cloud.HasTreasure(WideRainbow) ? 11 : 8;
    const float width = cloud.HasTreasure(WideRainbow) ? cloud.ChooseForPlayerOrBoss(12, 16)
                                                       : cloud.ChooseForPlayerOrBoss(8, 12);
    double nextPoisonAt = poisonInterval, nextHealAt = cloud.HasTreasure(RoseScent) ? 1 : duration;
    cloud.soundRequested.Emit("fart" + std::to_string(cloud.petCloudSoundIndex % 3 + 1));
    for (; cloud.GetAge() < duration; co_await NextFrame(cloud.app.loop)) {
        const float missingGrowth =
            1 - static_cast<float>(std::min(1.0, cloud.GetAge() / growSeconds));
        cloud.size = width * (1 - missingGrowth * missingGrowth);
        cloud.dangerAreas = {{HitArea::Circle, cloud.size / 2}};
        if (cloud.GetAge() >= nextPoisonAt) {
            nextPoisonAt += poisonInterval;
            for (Character* foe : cloud.FindFoes(cloud.size / 2))
                cloud.ApplyDebuff(*foe, BuffNameType::POISON, poison);
        }
        if (cloud.GetAge() < nextHealAt) continue;
        nextHealAt += healInterval;
        for (Character* ally : cloud.FindAllies(width / 2)) cloud.HealByFraction(*ally, 0.005f);
    }
    cloud.dangerAreas.clear();
    co_await cloud.ScaleTo(0, shrinkSeconds);
}

static constexpr NamedSummonScript summons[] = {{"UnicornPetCloud", RunPetCloud}};

static constexpr TreasureEffect rows[] = {{LightStomach,
                                           {.weapon = 0.1f, .petAttackSpeed = 0.12f},
                                           {.weapon = 0.1f, .petAttackSpeed = 0.03f}}};
extern constinit const TreasureFamily UnicornFamily = {rows, summons};
