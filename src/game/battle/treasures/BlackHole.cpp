#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Summon.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/Moments.h"
#include "game/battle/treasures/Treasures.h"

static void Cast(Treasures& holder, Occasion&) {
    static constexpr float anywhere = 1000, ahead = 2;
    const Character& fighter = holder.fighter;
    const NetId found =
        holder.IsBoss() ? FoundPlayerFarthest(fighter) : FoundEnemy(fighter, anywhere);
    const auto* target = fighter.session.Find<Character>(found);
    if (!target) return;
    const glm::vec3 place = GetPoint(fighter.PublishedPlace(), target->PublishedPlace(), ahead);
    holder.summons.Call("BlackHole", place, target);
}

static constexpr Treasure rows[] = {{58, On::RageBegins, Cast}, {59, On::RageTicks, Cast}};
constinit const Family blackHole = rows;
