#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Targets.h"
#include "game/battle/treasures/Moments.h"

static void Cast(Treasures& holder, Occasion&) {
    static constexpr float anywhere = 1000, ahead = 2;
    const Player& player = holder.player;
    const auto* target = player.session.Find<Character>(FoundEnemy(player, anywhere));
    if (!target) return;
    const glm::vec3 place = GetPoint(player.PublishedPlace(), target->PublishedPlace(), ahead);
    holder.player.summons.Call("BlackHole", place, target);
}

static constexpr Treasure rows[] = {{58, On::RageBegins, Cast}, {59, On::RageTicks, Cast}};
constinit const Family blackHole = rows;
