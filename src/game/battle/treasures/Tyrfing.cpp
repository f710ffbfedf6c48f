#include "game/battle/fighters/Buffs.h"
#include "game/battle/fighters/Summon.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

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
    holder.summons.Call(holder.Has(64) ? "DevilSword" : "DevilSwordShort", aim->PublishedPlace());
}

static void Burn(Treasures& holder, Occasion& hit) {
    const bool isHot = holder.Has(63) || holder.Has(64) || holder.Has(65);
    if (hit.type != AttackType::TYRFING || !isHot) return;
    const std::int32_t heat = ShareOf(holder.fighter.attribute.final.attack, 0.015f);
    hit.other->buffs.Add(BuffNameType::FIRE, std::max(heat, 1), holder.fighter);
}

static constexpr Treasure rows[] = {{62, On::CriticalHit, Drop, Whose::Players},
                                    {62, On::CriticalHit, DropBeside, Whose::Boss},
                                    {62, On::OtherHit, Burn}};
constinit const Family tyrfing = rows;
