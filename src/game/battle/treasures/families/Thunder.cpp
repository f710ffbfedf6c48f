#include "game/battle/run/BattleScene.h"
#include "game/battle/treasures/TreasureEffects.h"

static constexpr int everyThird = 3;

// Summons three bolts in a row, one after another. Only the PlayerBoss does this.
static void Storm(Treasures& holder, glm::vec3 place) {
    static constexpr float apart = 1.2f;
    static constexpr double pause = 0.25;  // seconds
    const bool isAcross = holder.fighter.scene.netRandom.GetValueWorld() % 2 == 0;
    const glm::vec3 way = isAcross ? glm::vec3(-apart, 0, 0) : glm::vec3(0, 0, -apart);
    for (const int i : {0, 1, 2})
        holder.app.loop.Delay(holder, pause * i, [&holder, place, way, i] {
            if (!holder.fighter.IsDead())
                holder.summons.Spawn("VFXThunderPlayerBoss", place + way * static_cast<float>(i));
        });
}

static void Strike(Treasures& holder, Character& foe) {
    if (holder.IsBoss()) return Storm(holder, foe.GetNetworkPosition());
    holder.summons.Spawn("ThunderVFX", foe.GetNetworkPosition(), &foe);
}

static void StrikeAll(Treasures& holder, TriggerContext&) {
    EachFoe(holder, [&](Character& foe) { Strike(holder, foe); });
}

static void Count(Treasures& holder, TriggerContext& attack) {
    const bool isThunder =
        attack.type == AttackType::THUNDERDUAL || attack.type == AttackType::RANGETHUNDER;
    holder.state.SetValue(ThunderBlade, isThunder ? 0 : holder.state.GetValue(ThunderBlade) + 1);
}

// The thunder at the start of a room must not wake a boss that players cannot see yet. Other
// thunder always follows a hit, which has woken the PlayerBoss already.
static void LetSleep(Treasures&, TriggerContext& harm) {
    if (harm.type == AttackType::THUNDER) harm.target->unnoticedDamage += harm.damage;
}

// Every third attack of the owner becomes a thunder attack. If the third is not a normal attack, it
// stays as it is and the next normal one is changed.
static void Charge(Treasures& holder, TriggerContext& attack) {
    if (!TraitsOf(attack.type).normal || holder.state.GetValue(ThunderBlade) + 1 < everyThird)
        return;
    attack.type =
        attack.type == AttackType::RANGE ? AttackType::RANGETHUNDER : AttackType::THUNDERDUAL;
}

// Strikes after a thunder attack of a player. Melee attacks summon a bolt only at the fighter that
// the player aimed at, staffs at each fighter that was hit.
static void Discharge(Treasures& holder, TriggerContext& hit) {
    const bool isTarget = hit.target->net.Id() == holder.fighter.targetNetId;
    if (hit.type == AttackType::RANGETHUNDER || (hit.type == AttackType::THUNDERDUAL && isTarget))
        Strike(holder, *hit.target);
}

static void StrikeOther(Treasures& holder, TriggerContext& blow) {
    if (blow.type == AttackType::THUNDERDUAL || blow.type == AttackType::RANGETHUNDER)
        Strike(holder, *blow.target);
}

static void Numb(Treasures& holder, TriggerContext& hit) {
    if (hit.type == AttackType::THUNDER)
        hit.target->buffs.Add(BuffNameType::SPEEDDOWN, 1, holder.fighter);
}

// One of the three bolts of the PlayerBoss.
static Task<> VFXThunderPlayerBoss(Summon& bolt) {
    bolt.size = 1.5f;
    bolt.soundPlayed.Emit("wind3");
    co_await bolt.TelegraphArea(bolt.size, 0.6f);
    bolt.soundPlayed.Emit("Impact");
    bolt.HitAllFoes(bolt.size, AttackType::THUNDER);
}

static Task<> ThunderVFX(Summon& bolt) {
    if (bolt.Has(ClearSkyBolt)) bolt.size = 1.6f;
    bolt.soundPlayed.Emit("Impact");
    co_await bolt.Wait(0.2);
    if (bolt.target && !bolt.target->IsDead()) bolt.Hit(*bolt.target, AttackType::THUNDER);
}

static constexpr NamedScript summons[] = {{"VFXThunderPlayerBoss", VFXThunderPlayerBoss},
                                          {"ThunderVFX", ThunderVFX}};

static float BoltStrength(const Treasures& holder) {
    return holder.Has(ClearSkyBolt) ? 2.7f : 0.8f;
}

static constexpr DamageMultiplier blows[] = {{AttackType::THUNDER, BoltStrength}};

static constexpr TreasureEffect rows[] = {
    {anyTreasure, TreasureTrigger::AttackBegins, Count},
    {ThunderBlade, TreasureTrigger::AttackChosen, Charge, TriggerOrder::Late},
    {ThunderBlade, TreasureTrigger::Hit, Discharge, OwnerFilter::Players},
    {ThunderBlade, TreasureTrigger::BossAttackLands, StrikeOther, OwnerFilter::Boss},
    {DoorThunder, TreasureTrigger::RoomBegins, StrikeAll, TriggerOrder::Late},
    {DoorThunder, TreasureTrigger::DamageDealt, LetSleep},
    {Numbness, TreasureTrigger::IndirectHit, Numb}};
extern constinit const TreasureFamily ThunderFamily = {rows, summons, blows};
