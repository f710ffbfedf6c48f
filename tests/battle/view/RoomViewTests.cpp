#include <doctest/doctest.h>

#include "engine/core/ResourceFolder.h"
#include "engine/screen/3d/Effect.h"
#include "engine/screen/3d/Renderer.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/view/RoomView.h"
#include "game/data/RoomRows.h"
#include "tests/battle/view/OffscreenClient.h"

TEST_CASE("every room can be drawn without missing models") {
    OffscreenClient client;
    const PassGrids grids(ResourceFolder() / "PassGrids.txt");
    Object& scene = client.app.root.AddChild("scene");
    auto& stage = scene.Add<Stage>();
    int rooms = 0;
    for (const auto& [map, passes] : grids.Maps())
        for (const auto& [id, grid] : passes) {
            Object& room = scene.AddChild("room");
            room.Add<RoomView>(RoomDefinition(client.app.Get<Tables>(), map, id, grid, id));
            if (rooms++ % 10 == 0) {
                stage.camera.eye = {6, 40, -52};
                stage.Draw(client.window.size.Get());
                CHECK(stage.renderer.triangleCount > 1000);
            }
            room.Destroy();
            client.app.RunFrame();
        }
    CHECK(rooms > 200);
    CHECK(client.log == "");
}

TEST_CASE("a boss's death darkens only its own room, and only for a moment") {
    OffscreenClient client;
    const PassGrids grids(ResourceFolder() / "PassGrids.txt");
    Object& scene = client.app.root.AddChild("scene");
    auto& stage = scene.Add<Stage>();
    const auto& [id, grid] = *grids.Maps().at(3).begin();
    const auto openBossRoom = [&]() -> RoomView& {
        RoomDefinition definition(client.app.Get<Tables>(), 3, id, grid, id);
        definition.type = TerrainType::BOSS;
        return scene.AddChild("level").AddChild("room").Add<RoomView>(definition);
    };
    RoomView& hall = openBossRoom();
    const glm::vec3 usualLight = stage.atmosphere.lightColour;
    hall.PlayFinalBossDeath({}, 1);
    client.Play(0.9);
    CHECK(stage.atmosphere.lightColour.x < 0.6f * usualLight.x);
    client.Play(3);
    CHECK(stage.atmosphere.lightColour == usualLight);

    hall.PlayFinalBossDeath({}, 1);
    client.Play(0.5);
    hall.object.parent->Destroy();
    openBossRoom();
    client.Play(2);
    CHECK(stage.atmosphere.lightColour == usualLight);
    CHECK(client.log == "");
}
