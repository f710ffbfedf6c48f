#include "game/battle/treasures/TreasureEffects.h"

// A sword falls on each fighter who takes a critical hit, and hits everyone around.
static void Drop(Treasures& holder, TriggerContext& hit) {
    static constexpr double fallsAfter = 0.3;  // seconds
    holder.app.loop.Delay(holder, fallsAfter, [&holder, enemy = WeakRef(*hit.target)] {
        if (enemy) holder.summons.Spawn("Tyrfing", enemy->GetNetworkPosition());
    });
}

// The PlayerBoss's sword falls on the player at whom the attack was not aimed, if there are two.
static void DropBeside(Treasures& holder, TriggerContext& hit) {
    const Character* aim = hit.target;
    for (const Character* foe : FoesOf(holder.fighter))
        if (foe->net.Id() != holder.fighter.targetNetId) aim = foe;
    holder.summons.Spawn(holder.Has(TripleSword) ? "DevilSword" : "DevilSwordShort",
                         aim->GetNetworkPosition());
}

static void Burn(Treasures& holder, TriggerContext& hit) {
    const bool isHot =
        holder.Has(GlowingSword) || holder.Has(TripleSword) || holder.Has(ThroneSword);
    if (hit.type != AttackType::TYRFING || !isHot) return;
    const std::int32_t heat = ScaleRounded(holder.fighter.attribute.final.attack, 0.015f);
    hit.target->buffs.Add(BuffNameType::FIRE, std::max(heat, 1), holder.fighter);
}

static Task<> Tyrfing(Summon& sword) {
    const int level = sword.Has(ThroneSword)    ? 4
                      : sword.Has(TripleSword)  ? 3
                      : sword.Has(GlowingSword) ? 2
                                                : 1;
    sword.size = level == 4 ? 4 : 2;
    sword.soundPlayed.Emit(level > 2 ? "fire14" : "fire16");
    co_await sword.Wait(0.3);
    for (int left = level > 2 ? 3 : 1; left > 0; --left) {
        sword.HitAllFoes(0.9f * sword.size, AttackType::TYRFING);
        co_await sword.Wait(0.6);
    }
}

// The PlayerBoss's sword. With the treasure TripleSword it stays and hits several times.
static Task<> DevilSword(Summon& sword) {
    static constexpr float width = 0.3f, rest = 0.6f;
    const bool stays = sword.Has(TripleSword);
    sword.size = sword.Has(ThroneSword) ? 6 : 4;
    sword.soundPlayed.Emit(stays ? "fire14" : "fire16");
    co_await sword.TelegraphArea(width * sword.size, 0.8f);
    for (int left = stays ? 6 : 1; left > 0; --left) {
        sword.HitAllFoes(width * sword.size, AttackType::TYRFING);
        co_await sword.Wait(rest);
    }
}

static constexpr NamedScript summons[] = {
    {"Tyrfing", Tyrfing}, {"DevilSword", DevilSword}, {"DevilSwordShort", DevilSword}};

static float SwordStrength(const Treasures& holder) {
    return holder.Has(ThroneSword) ? 1.5f : 0.8f;
}

static constexpr DamageMultiplier blows[] = {{AttackType::TYRFING, SwordStrength}};

static constexpr TreasureEffect rows[] = {
    {FallingSword, TreasureTrigger::CriticalHit, Drop, OwnerFilter::Players},
    {FallingSword, TreasureTrigger::CriticalHit, DropBeside, OwnerFilter::Boss},
    {FallingSword, TreasureTrigger::IndirectHit, Burn}};
extern constinit const TreasureFamily TyrfingFamily = {rows, summons, blows};
