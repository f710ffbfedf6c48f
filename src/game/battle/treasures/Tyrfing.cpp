#include "game/battle/treasures/Moments.h"

// A sword falls on whom a critical blow has hit, and strikes all around.
static void Drop(Treasures& holder, Occasion& hit) {
    static constexpr double fallsAfter = 0.3;  // seconds
    holder.app.loop.Delay(holder, fallsAfter, [&holder, enemy = Ref(*hit.other)] {
        if (enemy) holder.summons.Call("Tyrfing", enemy->PublishedPlace());
    });
}

// The player boss's falls with its own weapon, on the other player.
static void DropBeside(Treasures& holder, Occasion& blow) {
    if (TraitsOf(blow.type).critical)
        holder.summons.Call(holder.Has(64) ? "DevilSword" : "DevilSwordShort",
                            blow.other->PublishedPlace());
}

static constexpr Treasure rows[] = {{62, On::CriticalHit, Drop, Whose::Players},
                                    {62, On::Swing, DropBeside, Whose::Boss}};
constinit const Family tyrfing = rows;
