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
    holder.summons.Call(holder.Has(64) ? "DevilSword" : "DevilSwordShort", aim->PublishedPlace());
}

static constexpr Treasure rows[] = {{62, On::CriticalHit, Drop, Whose::Players},
                                    {62, On::CriticalHit, DropBeside, Whose::Boss}};
constinit const Family tyrfing = rows;
