#include "game/battle/treasures/Moments.h"

// A sword falls on whom a critical blow has hit, and strikes all around.
static void Drop(Treasures& holder, Occasion& hit) {
    static constexpr double fallsAfter = 0.3;  // seconds
    holder.app.loop.Delay(holder, fallsAfter, [&holder, enemy = Ref(*hit.other)] {
        if (enemy) holder.summons.Call("Tyrfing", enemy->PublishedPlace());
    });
}

// The player boss's falls on the other player, if there is one.
static void DropBeside(Treasures& holder, Occasion& hit) {
    const Character* aim = hit.other;
    for (const Character* foe : FoesOf(holder.fighter))
        if (foe->net.Id() != holder.fighter.targetNetId) aim = foe;
    holder.summons.Call(holder.Has(TripleSword) ? "DevilSword" : "DevilSwordShort",
                        aim->PublishedPlace());
}

static void Burn(Treasures& holder, Occasion& hit) {
    const bool isHot =
        holder.Has(GlowingSword) || holder.Has(TripleSword) || holder.Has(ThroneSword);
    if (hit.type != AttackType::TYRFING || !isHot) return;
    const std::int32_t heat = ShareOf(holder.fighter.attribute.final.attack, 0.015f);
    hit.other->buffs.Add(BuffNameType::FIRE, std::max(heat, 1), holder.fighter);
}

static Task<> Tyrfing(Summon& sword) {
    const int level = sword.Has(ThroneSword)    ? 4
                      : sword.Has(TripleSword)  ? 3
                      : sword.Has(GlowingSword) ? 2
                                                : 1;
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
    const bool stays = sword.Has(TripleSword);
    sword.size = sword.Has(ThroneSword) ? 6 : 4;
    sword.sounds.Emit(stays ? "fire14" : "fire16");
    co_await sword.Aim(width * sword.size, 0.8f);
    for (int left = stays ? 6 : 1; left > 0; --left) {
        sword.Strike(width * sword.size, AttackType::TYRFING);
        co_await sword.Wait(rest);
    }
}

static constexpr NamedScript summons[] = {
    {"Tyrfing", Tyrfing}, {"DevilSword", DevilSword}, {"DevilSwordShort", DevilSword}};

static float SwordStrength(const Treasures& holder) {
    return holder.Has(ThroneSword) ? 1.5f : 0.8f;
}

static constexpr FamilyBlow blows[] = {{AttackType::TYRFING, SwordStrength}};

static constexpr Treasure rows[] = {{FallingSword, On::CriticalHit, Drop, Whose::Players},
                                    {FallingSword, On::CriticalHit, DropBeside, Whose::Boss},
                                    {FallingSword, On::OtherHit, Burn}};
extern constinit const Family TyrfingFamily = {rows, summons, blows};
