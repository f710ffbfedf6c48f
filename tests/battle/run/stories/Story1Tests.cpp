#include <doctest/doctest.h>

#include "game/battle/commands/Bot.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/rooms/Level.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/Door.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/run/stories/Story1.h"
#include "game/battle/setup/BattleData.h"
#include "game/battle/setup/BattleKind.h"
#include "simulation/SimBattle.h"

namespace {

// A bot plays the first story, except where a test controls the player.
struct FirstStoryPlayer {
    FirstStoryPlayer() {
        scene.runEnding.resultShown.Listen(host.app, [this] { isResultShown = true; });
    }

    bool PlayUntil(const std::function<bool()>& condition, double timeout) {
        for (int framesLeft = int(timeout * 60); !condition() && framesLeft > 0; --framesLeft)
            host.app.RunFrame();
        return condition();
    }
    bool ReachesPass(int pass, double timeout) {
        return PlayUntil(
            [&] { return host.GetPassIndex() == pass && scene.fighters.readyToBattle; }, timeout);
    }
    static BattleScene& JoinStory(SimPeer& host) {
        host.JoinBattle({});
        return host.app.Get<BattleScene>();
    }
    float GetX() const { return host.Me()->transform.position.x; }

    SimPeer host{
        ModeType::HOSTSTORY, 1, {.players = {SimOptions::MakeDefaultPlayer(1)}, .story = 1}};
    BattleScene& scene = JoinStory(host);
    Story1& story = *scene.object.Find<Story1>();
    glm::vec3& joystick = Bot::GetOrCreate(host.app).joystickOverride;
    bool isResultShown = false;
};

}  // namespace

TEST_CASE("a new player can complete the first story, an introduction that is played alone") {
    FirstStoryPlayer player;
    const float startX = player.GetX();
    player.joystick = {1, 0, 0};
    player.PlayUntil([] { return false; }, 5);
    CHECK(player.GetX() == startX);  // the player's character is still asleep and cannot move
    REQUIRE(player.ReachesPass(1, 45));
    player.joystick = {};

    REQUIRE(player.ReachesPass(2, 15));
    const Character& firstEnemy = *player.scene.fighters.listEnemy.at(0);
    const glm::vec3 enemyPosition = firstEnemy.transform.position;
    CHECK(player.scene.fighters.areEnemiesPaused);
    player.PlayUntil([&] { return !player.scene.fighters.areEnemiesPaused; }, 10);
    CHECK(firstEnemy.transform.position == enemyPosition);
    REQUIRE(player.ReachesPass(4, 60));

    // The door opens only after the cat has been revived.
    REQUIRE(player.PlayUntil(
        [&] { return player.story.storyAct.Get() == Story1::Act::PlayerReceivesStar; }, 30));
    player.PlayUntil([] { return false; }, 3);
    CHECK(!player.scene.fighters.level->door->willTransfer.Get());
    player.story.FinishStarScene();
    player.story.ReviveCat();
    REQUIRE(player.ReachesPass(5, 20));
    REQUIRE(player.PlayUntil([&] { return player.isResultShown; }, 20));
    CHECK(player.scene.data.info.resultClient == ResultUIType::WINHOST);
    CHECK(player.host.errorLog == "");
}

TEST_CASE("after a player who fights alone has left, the battle can still run for some frames") {
    FirstStoryPlayer player;
    player.host.Client().ForceQuit();
    for (int i = 0; i < 10; ++i) player.host.app.RunFrame();
    CHECK(player.host.errorLog == "");
}
