#include "engine/net/NetSession.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/TreasureEffects.h"

static void Cast(Treasures& holder, TriggerContext&) {
    static constexpr float ahead = 2;
    const Character& fighter = holder.fighter;
    const NetId found =
        holder.IsBoss() ? FoundPlayerFarthest(fighter) : FoundEnemy(fighter, unlimitedRange);
    const auto* target = fighter.session.Find<Character>(found);
    if (!target) return;
    const glm::vec3 place =
        GetPoint(fighter.GetNetworkPosition(), target->GetNetworkPosition(), ahead);
    holder.summons.Spawn("BlackHole", place, target);
}

// A black hole that follows an enemy and collapses as soon as it touches one.
static Task<> BlackHole(Summon& hole) {
    // units; the PlayerBoss's black holes have this radius, whatever their size
    static constexpr float bossReach = 2;
    static constexpr float step = 0.06f, homing = 2;  // units and degrees per frame
    static constexpr double grown = 0.3, latest = 5;  // seconds
    const float full =
        hole.Has(EventHorizon) ? hole.PickByOwner(1, 1.33f) : hole.PickByOwner(0.7f, 1);
    hole.transform.position.y = 1.4f;
    hole.soundPlayed.Emit("dark21");
    while (hole.Age() < latest) {
        hole.size = full * static_cast<float>(std::min(1.0, hole.Age() / grown));
        hole.transform.position += hole.transform.Forward() * step;
        if (hole.target) RotateToFollow(hole.transform, hole.target->transform, homing);
        if (hole.Age() >= grown && !hole.Foes(hole.PickByOwner(hole.size, bossReach)).empty())
            break;
        co_await NextFrame(hole.app.loop);
    }
    hole.soundPlayed.Emit("dark23");
    co_await hole.Grow(1.5f * hole.size, 0.3);
    hole.soundPlayed.Emit("dark22");
    co_await hole.Grow(0, 0.2);
    hole.owner->object.Find<Summons>()->SpawnLocally("BlackHoleBurst", hole.transform);
}

static Task<> BlackHoleBurst(Summon& burst) {
    const bool strikesAgain = burst.Has(SecondCollapse),
               isLarge = strikesAgain && burst.Has(EventHorizon);
    burst.size = isLarge ? burst.PickByOwner(2, 2.4f) : burst.PickByOwner(1.5f, 2);
    burst.transform.position.y = burst.size;
    for (int left = isLarge ? 3 : strikesAgain ? 2 : 1; left > 0; --left) {
        burst.soundPlayed.Emit("ice8");
        burst.burst.Emit();
        burst.HitAllFoes(burst.size, AttackType::BLACKHOLE);
        co_await burst.Wait(0.75);
    }
}

static constexpr NamedScript summons[] = {{"BlackHole", BlackHole},
                                          {"BlackHoleBurst", BlackHoleBurst}};

static constexpr TreasureEffect rows[] = {{PocketHole, TreasureTrigger::RageBegins, Cast},
                                          {HoleSeries, TreasureTrigger::RageTicks, Cast}};
extern constinit const TreasureFamily BlackHoleFamily = {rows, summons};
