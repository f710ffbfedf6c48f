#include <doctest/doctest.h>

#include "battles/Battle.h"
#include "engine/net/NetSession.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Door.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/view/Guide.h"

TEST_CASE("the arrow leads to enemies, then to a fallen companion, and then to the door") {
    Battle battle({.delay = 0.02}, 1, {.bots = false, .truce = false});
    for (const int userId : {1, 2}) battle.Join(userId);
    battle.Run(2);
    battle.server.app.Get<BattleNetManager>().MoveOn(1);
    battle.Run(5);
    const auto& fighters = battle.clients[0].app.Get<Fighters>();
    const auto& server = battle.server.app.Get<Fighters>();
    REQUIRE(fighters.HasLiveEnemy());
    battle.clients[0].Me()->FoundEnemy();
    const auto* nearest = fighters.P1->session.Find<Character>(fighters.P1->enemyNearest);
    CHECK(GuideGoal(fighters) == nearest->transform.WorldPosition());

    server.P2->Take(1000000, 0);
    for (const Ref<Character>& enemy : std::vector(server.listEnemy)) enemy->Take(1000000, 0);
    battle.Run(0.5);
    CHECK(GuideGoal(fighters) == fighters.P2->transform.WorldPosition());
    server.P2->hpState.Set({100, 0});
    battle.Run(0.5);
    CHECK(GuideGoal(fighters) == fighters.level->door->transform.WorldPosition());
}
