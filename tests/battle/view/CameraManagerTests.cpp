#include <doctest/doctest.h>

#include "game/battle/rooms/view/CameraManager.h"
#include "game/battle/setup/Config.h"
#include "game/data/Data.h"
#include "simulation/EmptyBattle.h"
#include "tests/battle/view/OffscreenClient.h"

namespace {

struct CameraBattle : OffscreenClient, EmptyBattle {
    CameraBattle(int map, std::vector<std::int32_t> rooms)
        : EmptyBattle(app, map, std::move(rooms)) {
        scene.Add<Stage>();
    }
    glm::vec3 GetCameraPosition() const { return scene.Find<Stage>()->camera.eye; }
};

}  // namespace

TEST_CASE("the camera's height depends on the map and the room") {
    struct {
        int map, pass;
        float cameraHeight;
    } cases[] = {{1, 5, 40}, {1, 39, 30}, {2, 5, 40}, {2, 42, 60}, {3, 5, 50}, {5, 3, 40}};
    for (const auto& [map, pass, cameraHeight] : cases) {
        CameraBattle battle(map, {pass});
        auto& camera = battle.scene.Add<CameraManager>();
        camera.me = battle.AddFighter(EmptyBattle::playerCharacterId, {6, 0, -9});
        camera.LookAtPlayer();
        battle.Play(0.05);
        CHECK(distance(battle.GetCameraPosition(), glm::vec3(6, cameraHeight, -9 - cameraHeight)) <
              0.01f);
    }
}

TEST_CASE("the camera moves smoothly to the companion when the player dies") {
    CameraBattle battle(1, {5});
    auto& camera = battle.scene.Add<CameraManager>();
    Character &me = battle.AddFighter(EmptyBattle::playerCharacterId, {0, 0, 0}),
              &companion = battle.AddFighter(EmptyBattle::playerCharacterId, {12, 0, 0});
    camera.me = me;
    camera.companion = companion;
    camera.LookAtPlayer();
    battle.Play(0.05);
    CHECK(battle.GetCameraPosition().x == doctest::Approx(0));

    me.TakeDamage(100, 0);
    camera.LookAtPlayer();
    battle.Play(0.1);
    CHECK(battle.GetCameraPosition().x > 3);
    CHECK(battle.GetCameraPosition().x < 11);
    battle.Play(1);
    companion.transform.position.x = 20;
    battle.Play(0.03);
    CHECK(battle.GetCameraPosition().x == doctest::Approx(20));

    companion.TakeDamage(100, 0);  // both players are dead now, so the camera has nobody to follow
    camera.LookAtPlayer();
    battle.Play(0.1);
    CHECK(battle.GetCameraPosition().x == doctest::Approx(20));
}

TEST_CASE("the camera returns to its normal angle after a shake") {
    CameraBattle battle(1, {5});
    auto& camera = battle.scene.Add<CameraManager>();
    battle.Play(0.05);
    const auto getTilt = [&] {
        return distance(battle.scene.Find<Stage>()->camera.rotation, glm::vec3(45, 0, 0));
    };
    camera.Shake(CameraManager::ShakeType::VeryStrong);
    battle.Play(0.03);
    CHECK(getTilt() > 0.3f);
    camera.Shake(CameraManager::ShakeType::Strong);
    battle.Play(0.55);
    // The second shake has ended at the angle where it interrupted the first one. From there, the
    // camera turns back slowly.
    CHECK(getTilt() > 0.1f);
    battle.Play(2.6);
    CHECK(getTilt() < 0.001f);
}
