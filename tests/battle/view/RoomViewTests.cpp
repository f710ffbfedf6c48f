#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "engine/screen/3d/Effect.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/view/RoomView.h"
#include "tests/battle/view/Theatre.h"

TEST_CASE("every room can be drawn without missing models") {
    Theatre theatre;
    const PassGrids grids(ResourceFolder() / "PassGrids.txt");
    Object& scene = theatre.app.root.AddChild("scene");
    auto& stage = scene.Add<Stage>();
    int rooms = 0;
    for (const auto& [map, passes] : grids.Maps())
        for (const auto& [id, grid] : passes) {
            Object& room = scene.AddChild("room");
            room.Add<RoomView>(RoomDefinition(theatre.app.Get<Tables>(), map, id, grid, id));
            if (rooms++ % 10 == 0) {
                stage.camera.eye = {6, 40, -52};
                stage.Draw(theatre.window.size.Get());
                CHECK(stage.renderer.triangles > 1000);
            }
            room.Destroy();
            theatre.app.Frame();
        }
    CHECK(rooms > 200);
    CHECK(theatre.log == "");
}

TEST_CASE("a boss's death darkens only its own room, and only for a moment") {
    Theatre theatre;
    const PassGrids grids(ResourceFolder() / "PassGrids.txt");
    Object& scene = theatre.app.root.AddChild("scene");
    auto& stage = scene.Add<Stage>();
    const auto& [id, grid] = *grids.Maps().at(3).begin();
    const auto open = [&]() -> RoomView& {
        RoomDefinition site(theatre.app.Get<Tables>(), 3, id, grid, id);
        site.type = TerrainType::BOSS;
        return scene.AddChild("level").AddChild("room").Add<RoomView>(site);
    };
    RoomView& hall = open();
    const glm::vec3 usual = stage.atmosphere.light;
    hall.PlayFinalBossDeath({}, 1);
    theatre.Play(0.9);
    CHECK(stage.atmosphere.light.x < 0.6f * usual.x);
    theatre.Play(3);
    CHECK(stage.atmosphere.light == usual);

    hall.PlayFinalBossDeath({}, 1);
    theatre.Play(0.5);
    hall.object.parent->Destroy();
    open();
    theatre.Play(2);
    CHECK(stage.atmosphere.light == usual);
    CHECK(theatre.log == "");
}
