#include "game/battle/fighters/HitAreas.h"
#include "game/battle/treasures/Moments.h"

// A sword falls on whom a critical blow has hit, and strikes all around.

static constexpr double fallsAfter = 0.6, strikesEvery = 0.6;  // seconds

static void Strike(Treasures& holder, glm::vec3 place) {
    Player& player = holder.player;
    const float reach = holder.Has(65) ? 3.6f : 1.8f;
    EachEnemy(holder, [&](Character& enemy) {
        if (!InDistance(enemy.PublishedPlace() - place, reach + enemy.BodyRadius())) return;
        player.ServerDamage(enemy, AttackType::TYRFING);
        if (holder.Has(63))
            enemy.buffs.Add(BuffNameType::FIRE, ShareOf(player.attribute.final.attack, 0.015f),
                            player);
    });
}

static void Drop(Treasures& holder, Occasion& hit) {
    const int strikes = holder.Has(64) ? 3 : 1;
    for (int i = 0; i < strikes; ++i)
        holder.app.loop.Delay(
            holder, fallsAfter + i * strikesEvery,
            [&holder, place = hit.other->PublishedPlace()] { Strike(holder, place); });
}

static constexpr Treasure rows[] = {{62, On::CriticalHit, Drop}};
constinit const Family tyrfing = rows;
