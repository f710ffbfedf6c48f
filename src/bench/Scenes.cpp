#include <GLES3/gl3.h>

#include "bench/BenchmarkReport.h"
#include "bench/Benchmarks.h"
#include "bench/HeadlessClient.h"
#include "engine/core/ResourceFolder.h"
#include "game/battle/rooms/PassGrids.h"
#include "game/battle/rooms/view/RoomView.h"
#include "game/battle/run/view/GraphicsServices.h"
#include "game/home/view/HomeIsle.h"

namespace {

class SceneSwitcher {
public:
    SceneSwitcher() { RegisterGraphicsServices(client.app); }

    void SwitchToHomeScene() {
        client.assets.LoadABFromMainScene();
        client.assets.UnloadABFromBattleScene();
        Object& scene = client.app.root.AddChild("home");
        HomeIsle& island = scene.AddChild("isle").Add<HomeIsle>();
        ShowAndDestroyScene(scene, [&] { island.stage.Draw(client.window.size.Get()); });
    }

    void SwitchToBattleScene(int map) {
        client.assets.UnloadABFromMainScene();
        client.assets.LoadABFromBattleScene(map);
        Object& scene = client.app.root.AddChild("battle");
        Stage& stage = scene.Add<Stage>();
        Object& room = scene.AddChild("room");
        room.Add<Transform>();
        room.Add<RoomView>(RoomDefinition(tables, map, 5, grids.Maps().at(map).at(5)));
        ShowAndDestroyScene(scene, [&] { stage.Draw(client.window.size.Get()); });
    }

private:
    void ShowAndDestroyScene(Object& scene, const std::function<void()>& draw) {
        for (int frame = 0; frame < 10; ++frame) {
            client.app.RunFrame();
            draw();
            glFinish();  // the driver would keep the memory of pending draw commands
        }
        scene.Destroy();
        client.app.RunFrame();
    }

    HeadlessClient client;
    const PassGrids grids{ResourceFolder() / "PassGrids.txt"};
    const Tables tables{ResourceFolder()};
};

}  // namespace

void BenchSceneSwitching(BenchmarkReport& report) {
    SceneSwitcher switcher;
    const auto visitAllScenes = [&] {
        for (int map = 1; map <= 5; ++map) {
            switcher.SwitchToHomeScene();
            switcher.SwitchToBattleScene(map);
        }
    };
    visitAllScenes();  // fill caches first, because they are not a memory leak
    const double memory = HeadlessClient::GetUsedMemoryMegabytes();
    const int objects = HeadlessClient::CountGlObjects();
    visitAllScenes();
    visitAllScenes();
    report.ExpectAtMost("20 changes of scene: growth of memory",
                        HeadlessClient::GetUsedMemoryMegabytes() - memory, 1, "MB");
    report.ExpectAtMost("20 changes of scene: growth of GL objects",
                        HeadlessClient::CountGlObjects() - objects, 0, "");
}
