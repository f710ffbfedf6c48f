#include <doctest/doctest.h>

#include "game/battle/commands/Bot.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/Door.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/run/stories/Story1.h"
#include "simulation/SimBattle.h"

namespace {

// A bot plays the first story, except where a test controls the player.
struct Newcomer {
    Newcomer() {
        scene.ending.result.Listen(host.app, [this] { isOver = true; });
    }

    bool PlayUntil(const std::function<bool()>& due, double atMost) {
        for (int left = int(atMost * 60); !due() && left > 0; --left) host.app.Frame();
        return due();
    }
    bool Reaches(int pass, double atMost) {
        return PlayUntil([&] { return host.Pass() == pass && scene.fighters.readyToBattle; },
                         atMost);
    }
    static BattleScene& Enter(SimPeer& host) {
        host.JoinBattle({});
        return host.app.Get<BattleScene>();
    }
    float X() const { return host.Me()->transform.position.x; }

    SimPeer host{
        ModeType::HOSTSTORY, 1, {.guests = {SimOptions::MakeDefaultPlayer(1)}, .story = 1}};
    BattleScene& scene = Enter(host);
    Story1& story = *scene.object.Find<Story1>();
    glm::vec3& stick = Bot::Of(host.app).stickOverride;
    bool isOver = false;
};

}  // namespace

TEST_CASE("the first story can be played from the start to the end") {
    Newcomer newcomer;
    const float start = newcomer.X();
    newcomer.stick = {1, 0, 0};
    newcomer.PlayUntil([] { return false; }, 5);
    CHECK(newcomer.X() == start);  // the player's character is still asleep and cannot move
    REQUIRE(newcomer.Reaches(1, 45));
    newcomer.stick = {};

    REQUIRE(newcomer.Reaches(2, 15));
    const Character& first = *newcomer.scene.fighters.listEnemy.at(0);
    const glm::vec3 place = first.transform.position;
    CHECK(newcomer.scene.fighters.areEnemiesPaused);
    newcomer.PlayUntil([&] { return !newcomer.scene.fighters.areEnemiesPaused; }, 10);
    CHECK(first.transform.position == place);
    REQUIRE(newcomer.Reaches(4, 60));

    // The door opens only after the cat has been revived.
    REQUIRE(
        newcomer.PlayUntil([&] { return newcomer.story.act.Get() == Story1::Act::HasStar; }, 30));
    newcomer.PlayUntil([] { return false; }, 3);
    CHECK(!newcomer.scene.fighters.level->door->willTransfer.Get());
    newcomer.story.TakeStar();
    newcomer.story.ReviveCat();
    REQUIRE(newcomer.Reaches(5, 20));
    REQUIRE(newcomer.PlayUntil([&] { return newcomer.isOver; }, 20));
    CHECK(newcomer.scene.data.info.resultClient == ResultUIType::WINHOST);
    CHECK(newcomer.host.failures == "");
}
