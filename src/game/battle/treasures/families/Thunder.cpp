#include "game/battle/fighters/AttackType.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/treasures/TreasureEffects.h"

static constexpr int attacksPerThunder = 3;

// Summons three bolts in a row, one after another. Only the PlayerBoss does this.
static void SpawnThreeThunderBolts(Treasures& treasures, glm::vec3 firstPosition) {
    static constexpr float boltSpacing = 1.2f;
    static constexpr double boltInterval = 0.25;  // seconds
    const bool isAcross = treasures.fighter.fighters.netRandom.GetValueWorld() % 2 == 0;
    const glm::vec3 boltOffset =
        isAcross ? glm::vec3(-boltSpacing, 0, 0) : glm::vec3(0, 0, -boltSpacing);
    for (const int i : {0, 1, 2})
        treasures.app.loop.Delay(
            treasures, boltInterval * i, [&treasures, firstPosition, boltOffset, i] {
                if (!treasures.fighter.IsDead())
                    treasures.summons.Spawn("VFXThunderPlayerBoss",
                                            firstPosition + boltOffset * static_cast<float>(i));
            });
}

static void SpawnThunder(Treasures& treasures, Character& foe) {
    if (treasures.IsBoss()) return SpawnThreeThunderBolts(treasures, foe.GetNetworkPosition());
    treasures.summons.Spawn("ThunderVFX", foe.GetNetworkPosition(), &foe);
}

static void SpawnThunderAtAllFoes(Treasures& treasures, TriggerContext&) {
    ForEachFoeOfOwner(treasures, [&](Character& foe) { SpawnThunder(treasures, foe); });
}

static void CountAttacksSinceThunder(Treasures& treasures, TriggerContext& attack) {
    const bool isThunder =
        attack.type == AttackType::THUNDERDUAL || attack.type == AttackType::RANGETHUNDER;
    treasures.state.SetNumberStoredByTreasure(
        ThunderBlade, isThunder ? 0 : treasures.state.GetNumberStoredByTreasure(ThunderBlade) + 1);
}

// Damage makes a waiting boss start to fight, even if players cannot see it yet. The thunder at the
// start of a room must not cause this, so damage by thunder is not counted.
static void KeepThunderFromWakingBoss(Treasures&, TriggerContext& hit) {
    if (hit.type == AttackType::THUNDER) hit.target->damageTakenBeforeBossFight += hit.damage;
}

// Every third attack of the owner becomes a thunder attack. If the third is not a normal attack, it
// stays as it is and the next normal one is changed.
static void MakeThirdAttackThunder(Treasures& treasures, TriggerContext& attack) {
    if (!GetAttackTraits(attack.type).isNormalAttack ||
        treasures.state.GetNumberStoredByTreasure(ThunderBlade) + 1 < attacksPerThunder)
        return;
    attack.type =
        attack.type == AttackType::RANGE ? AttackType::RANGETHUNDER : AttackType::THUNDERDUAL;
}

// Summons lightning after a thunder attack of a player. Melee attacks summon one bolt at the
// fighter that the player aimed at, staffs one at each fighter that was hit.
static void SpawnThunderAfterHit(Treasures& treasures, TriggerContext& hit) {
    const bool isTarget = hit.target->net.Id() == treasures.fighter.targetNetId;
    if (hit.type == AttackType::RANGETHUNDER || (hit.type == AttackType::THUNDERDUAL && isTarget))
        SpawnThunder(treasures, *hit.target);
}

static void SpawnBossThunder(Treasures& treasures, TriggerContext& attack) {
    if (attack.type == AttackType::THUNDERDUAL || attack.type == AttackType::RANGETHUNDER)
        SpawnThunder(treasures, *attack.target);
}

static void SlowTarget(Treasures& treasures, TriggerContext& hit) {
    if (hit.type == AttackType::THUNDER)
        hit.target->buffs.Add(BuffNameType::SPEEDDOWN, 1, treasures.fighter);
}

// One of the three bolts of the PlayerBoss.
static Task<> RunBossThunder(Summon& bolt) {
    bolt.size = 1.5f;
    bolt.soundRequested.Emit("wind3");
    co_await bolt.TelegraphArea(bolt.size, 0.6f);
    bolt.soundRequested.Emit("Impact");
    bolt.HitAllFoes(bolt.size, AttackType::THUNDER);
}

static Task<> RunThunder(Summon& bolt) {
    if (bolt.HasTreasure(ClearSkyBolt)) bolt.size = 1.6f;
    bolt.soundRequested.Emit("Impact");
    co_await bolt.Wait(0.2);
    if (bolt.target && !bolt.target->IsDead()) bolt.Hit(*bolt.target, AttackType::THUNDER);
}

static constexpr NamedSummonScript summons[] = {{"VFXThunderPlayerBoss", RunBossThunder},
                                                {"ThunderVFX", RunThunder}};

static float GetThunderDamageMultiplier(const Treasures& treasures) {
    return treasures.OwnsTreasure(ClearSkyBolt) ? 2.7f : 0.8f;
}

static constexpr DamageMultiplier damageMultipliers[] = {
    {AttackType::THUNDER, GetThunderDamageMultiplier}};

static constexpr TreasureEffect rows[] = {
    {anyTreasure, TreasureTrigger::AttackBegins, CountAttacksSinceThunder},
    {ThunderBlade, TreasureTrigger::AttackTypeChosen, MakeThirdAttackThunder, TriggerOrder::Late},
    {ThunderBlade, TreasureTrigger::Hit, SpawnThunderAfterHit, OwnerFilter::Players},
    {ThunderBlade, TreasureTrigger::BossAttackLands, SpawnBossThunder, OwnerFilter::Boss},
    {DoorThunder, TreasureTrigger::RoomBegins, SpawnThunderAtAllFoes, TriggerOrder::Late},
    {DoorThunder, TreasureTrigger::DamageDealt, KeepThunderFromWakingBoss},
    {Numbness, TreasureTrigger::IndirectHit, SlowTarget}};
extern constinit const TreasureFamily ThunderFamily = {rows, summons, damageMultipliers};
