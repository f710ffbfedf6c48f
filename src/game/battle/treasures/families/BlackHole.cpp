#include "engine/net/NetSession.h"
#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/TreasureEffects.h"

static void SpawnBlackHole(Treasures& treasures, TriggerContext&) {
    static constexpr float spawnDistance = 2;
    const Character& fighter = treasures.fighter;
    const NetId targetId =
        treasures.IsBoss() ? FoundPlayerFarthest(fighter) : FoundEnemy(fighter, unlimitedRange);
    const auto* target = fighter.session.Find<Character>(targetId);
    if (!target) return;
    const glm::vec3 position =
        GetPointTowards(fighter.GetNetworkPosition(), target->GetNetworkPosition(), spawnDistance);
    treasures.summons.Spawn("BlackHole", position, target);
}

// A black hole that follows an enemy and collapses when it touches one.
static Task<> RunBlackHole(Summon& hole) {
    // Units. A black hole of the PlayerBoss touches players within this radius, however large the
    // hole looks.
    static constexpr float bossRadius = 2;
    static constexpr float stepPerFrame = 0.06f, homing = 2;  // per frame: units, maximum degrees
    // Seconds until the hole has its full size, and until it collapses at the latest.
    static constexpr double growSeconds = 0.3, maxSeconds = 5;
    const float fullSize = hole.HasTreasure(EventHorizon) ? hole.ChooseForPlayerOrBoss(1, 1.33f)
                                                          : hole.ChooseForPlayerOrBoss(0.7f, 1);
    hole.transform.position.y = 1.4f;
    hole.soundRequested.Emit("dark21");
    while (hole.GetAge() < maxSeconds) {
        hole.size = fullSize * static_cast<float>(std::min(1.0, hole.GetAge() / growSeconds));
        hole.transform.position += hole.transform.Forward() * stepPerFrame;
        if (hole.target) RotateToFollow(hole.transform, hole.target->transform, homing);
        if (hole.GetAge() >= growSeconds &&
            !hole.FindFoes(hole.ChooseForPlayerOrBoss(hole.size, bossRadius)).empty())
            break;
        co_await NextFrame(hole.app.loop);
    }
    hole.soundRequested.Emit("dark23");
    co_await hole.ScaleTo(1.5f * hole.size, 0.3);
    hole.soundRequested.Emit("dark22");
    co_await hole.ScaleTo(0, 0.2);
    hole.owner->object.Find<Summons>()->SpawnSummonLocally("BlackHoleBurst", hole.transform);
}

static Task<> RunBlackHoleBurst(Summon& burst) {
    const bool hitsRepeatedly = burst.HasTreasure(SecondCollapse),
               isLarge = hitsRepeatedly && burst.HasTreasure(EventHorizon);
    burst.size =
        isLarge ? burst.ChooseForPlayerOrBoss(2, 2.4f) : burst.ChooseForPlayerOrBoss(1.5f, 2);
    burst.transform.position.y = burst.size;
    for (int remainingHits = isLarge          ? 3
                             : hitsRepeatedly ? 2
                                              : 1;
         remainingHits > 0; --remainingHits) {
        burst.soundRequested.Emit("ice8");
        burst.effectRestartRequested.Emit();
        burst.HitAllFoes(burst.size, AttackType::BLACKHOLE);
        co_await burst.Wait(0.75);
    }
}

static constexpr NamedSummonScript summons[] = {{"BlackHole", RunBlackHole},
                                                {"BlackHoleBurst", RunBlackHoleBurst}};

static constexpr TreasureEffect rows[] = {{PocketHole, TreasureTrigger::RageBegins, SpawnBlackHole},
                                          {HoleSeries, TreasureTrigger::RageTicks, SpawnBlackHole}};
extern constinit const TreasureFamily BlackHoleFamily = {rows, summons};
