#include <doctest/doctest.h>

#include "engine/screen/stage/Effect.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/view/RoomView.h"
#include "tests/views/Theatre.h"

TEST_CASE("every room has all its pieces to be seen") {
    Theatre theatre;
    const PassGrids grids(SHARE "/PassGrids.txt");
    Object& scene = theatre.app.root.AddChild("scene");
    auto& stage = scene.Add<Stage>();
    int rooms = 0;
    for (const auto& [map, passes] : grids.Maps())
        for (const auto& [id, grid] : passes) {
            Object& room = scene.AddChild("room");
            room.Add<RoomView>(RoomSite(theatre.app.Get<Tables>(), map, id, grid, id));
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
