#include "game/battle/fighters/Summon.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

// An egg is laid where it walks, and bursts a little later.
static void Lay(Treasures& holder, Occasion&) {
    TreasureState& state = holder.state;
    if (state.walkDistance <= state.walkDistance107 + (holder.Has(109) ? 7.15f : 14.3f)) return;
    state.walkDistance107 = state.walkDistance;
    holder.summons.Call("Egg", holder.fighter.PublishedPlace());
}

// Walking protects until the next blow, the player boss until it stands.
static void Shelter(Treasures& holder, Occasion&) { holder.Give(108, {.defense = 0.5f}); }
static void Expose(Treasures& holder, Occasion&) { holder.TakeBack(108); }
static void Stand(Treasures& holder, Occasion&) {
    if (!holder.Walks()) holder.TakeBack(108);
}

static constexpr Treasure rows[] = {{106, {.speed = 0.2f}},
                                    {107, On::Walking, Lay},
                                    {108, On::Walking, Shelter},
                                    {108, On::Hit, Expose, Whose::Players},
                                    {108, On::FifthFrame, Stand, Whose::Boss}};
constinit const Family fjalar = rows;
