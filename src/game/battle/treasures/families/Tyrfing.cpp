#include "game/battle/fighters/AttackType.h"
#include "game/battle/treasures/TreasureEffects.h"

static void DropSwordOnTarget(Treasures& treasures, TriggerContext& hit) {
    static constexpr double dropDelay = 0.3;  // seconds
    treasures.app.loop.Delay(treasures, dropDelay, [&treasures, enemy = WeakRef(*hit.target)] {
        if (enemy) treasures.summons.Spawn("Tyrfing", enemy->GetNetworkPosition());
    });
}

static void DropBossSwordOnOtherPlayer(Treasures& treasures, TriggerContext& hit) {
    const Character* target = hit.target;
    for (const Character* foe : GetFoes(treasures.fighter))
        if (foe->net.Id() != treasures.fighter.targetNetId) target = foe;
    treasures.summons.Spawn(treasures.OwnsTreasure(TripleSword) ? "DevilSword" : "DevilSwordShort",
                            target->GetNetworkPosition());
}

static void BurnTarget(Treasures& treasures, TriggerContext& hit) {
    const bool hasBurningSword = treasures.OwnsTreasure(GlowingSword) ||
                                 treasures.OwnsTreasure(TripleSword) ||
                                 treasures.OwnsTreasure(ThroneSword);
    if (hit.type != AttackType::TYRFING || !hasBurningSword) return;
    const std::int32_t burnStrength =
        ScaleRounded(treasures.fighter.attribute.final.attack, 0.015f);
    hit.target->buffs.Add(BuffNameType::FIRE, std::max(burnStrength, 1), treasures.fighter);
}

static Task<> RunTyrfing(Summon& sword) {
    const int level = sword.HasTreasure(ThroneSword)    ? 4
                      : sword.HasTreasure(TripleSword)  ? 3
                      : sword.HasTreasure(GlowingSword) ? 2
                                                        : 1;
    sword.size = level == 4 ? 4 : 2;
    sword.soundRequested.Emit(level > 2 ? "fire14" : "fire16");
    co_await sword.Wait(0.3);
    for (int remainingHits = level > 2 ? 3 : 1; remainingHits > 0; --remainingHits) {
        sword.HitAllFoes(0.9f * sword.size, AttackType::TYRFING);
        co_await sword.Wait(0.6);
    }
}

// The PlayerBoss's sword.
static Task<> RunDevilSword(Summon& sword) {
    static constexpr float width = 0.3f, hitInterval = 0.6f;
    const bool hitsRepeatedly = sword.HasTreasure(TripleSword);
    sword.size = sword.HasTreasure(ThroneSword) ? 6 : 4;
    sword.soundRequested.Emit(hitsRepeatedly ? "fire14" : "fire16");
    co_await sword.TelegraphArea(width * sword.size, 0.8f);
    for (int remainingHits = hitsRepeatedly ? 6 : 1; remainingHits > 0; --remainingHits) {
        sword.HitAllFoes(width * sword.size, AttackType::TYRFING);
        co_await sword.Wait(hitInterval);
    }
}

static constexpr NamedSummonScript summons[] = {
    {"Tyrfing", RunTyrfing}, {"DevilSword", RunDevilSword}, {"DevilSwordShort", RunDevilSword}};

static float GetFallingSwordDamageMultiplier(const Treasures& treasures) {
    return treasures.OwnsTreasure(ThroneSword) ? 1.5f : 0.8f;
}

static constexpr DamageMultiplier damageMultipliers[] = {
    {AttackType::TYRFING, GetFallingSwordDamageMultiplier}};

static constexpr TreasureEffect rows[] = {
    {FallingSword, TreasureTrigger::CriticalHit, DropSwordOnTarget, OwnerFilter::Players},
    {FallingSword, TreasureTrigger::CriticalHit, DropBossSwordOnOtherPlayer, OwnerFilter::Boss},
    {FallingSword, TreasureTrigger::IndirectHit, BurnTarget}};
extern constinit const TreasureFamily TyrfingFamily = {rows, summons, damageMultipliers};
