#include "game/battle/treasures/Moments.h"

// A sword falls on whom a critical blow has hit, and strikes all around.
static void Drop(Treasures& holder, Occasion& hit) {
    static constexpr double fallsAfter = 0.3;  // seconds
    holder.app.loop.Delay(holder, fallsAfter, [&holder, enemy = Ref(*hit.other)] {
        if (enemy) holder.player.summons.Call("Tyrfing", enemy->PublishedPlace());
    });
}

static constexpr Treasure rows[] = {{62, On::CriticalHit, Drop}};
constinit const Family tyrfing = rows;
