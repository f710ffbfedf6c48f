#include "engine/core/Storage.h"
#include "engine/screen/canvas/Touch.h"
#include "game/start/view/ClientServices.h"
#include "game/ui/Scenes.h"
#include "tests/TestFolder.h"
#include "tests/ui/Places.h"
#include "tests/web/CannedServer.h"

namespace {

struct SceneLayout {
    const char *sceneName, *canvasName;
    int welcomeSteps;  // number of completed welcome steps; -1 if no player is signed in
    std::vector<ExpectedRect> expectedRects;
};

const std::vector<SceneLayout>& Layouts() {
    static const std::vector<SceneLayout> layouts = {
        {"LoginScene",
         "LoginScene",
         -1,
         {{"background/logo", 34, 10, 6.5f, LayoutLength(23) + top},
          {"background/holder", 31, 20, 8, H - bottom - 36},
          {"background/holder/btnWechat", 31, 6, 0, 0},
          {"background/holder/btnQQ", 31, 6, 0, 7},
          {"background/holder/holderCheck", 31, 7, 0, 13},
          {"background/cadpa", 7, 9, 4, H - bottom - 11}}},
        {"WelcomeScene",
         "WelcomeScene",
         0,
         {{"WelcomeRealName", W, H, 0, 0},
          {"WelcomeRealName/background/card", 42.95f, 35, 2, LayoutLength(2) + top},
          {"WelcomeRealName/background/buttonQuit", 20, 3, (W - x - x - 20) / 2,
           LayoutLength(32) + top}}},
        {"WelcomeScene", "WelcomeScene", 2, {{"WelcomeChangeLook", W, H, 0, 0}}},
        {"MainScene",
         "canvas",
         4,
         {{"main/Status", 43, 6, 2 + x, top},
          {"main/Status/Settings", 4, 4, 39.5f, 1},
          {"main/Status/More", 4, 4, 35.5f, 1},
          {"main/Tabbar", W, bar + bottom, 0, H - bar - bottom},
          {"main/Tabbar/Home", 15, 7, 16 + x, 0},
          {"main/Display/Home/homeLv", 11, 8, 2 + x, 1},
          {"main/Display/Home/homeTask", 15, 8, 14 + x, 1},
          {"main/Display/Home/homeGift", 15, 8, 30 + x, 1},
          {"main/Display/Home/MatchButton", 22, 6, (W - 22) / 2, H - bar - bottom - top - 6 - 14}}},
    };
    return layouts;
}

// Returns the element that a tap at this position clicks: the topmost one there, or the nearest
// parent that handles clicks.
const Rect* FindClickTarget(const App& app, glm::vec2 position) {
    const Rect* rect = app.Get<Canvas>().HitTest(position);
    while (rect && !rect->onClick) rect = rect->parent;
    return rect;
}

// Checks that the touch areas of small buttons are about 7 mm high.
void CheckTouchAreas(const App& app) {
    const float unit = app.Get<UiKit>().unit;
    for (const Canvas::VisibleElement& element : app.Get<Canvas>().GetVisibleElements()) {
        const Box box = element.rect->GetScreenBox();
        if (!element.rect->onClick || element.visibleBox != box || box.Size().y >= 4.8f * unit)
            continue;
        CAPTURE(element.rect->object.GetHierarchyPath());
        for (const float offset : {-2.3f, 2.3f})
            CHECK(FindClickTarget(app, box.Middle() + glm::vec2(0, offset * unit)) == element.rect);
    }
}

}  // namespace

TEST_CASE("the first screens have the right layout and large touch areas on all phones") {
    for (const glm::ivec2 size : {glm::ivec2(540, 960), {540, 1200}, {768, 1024}})
        for (const SceneLayout& layout : Layouts()) {
            CAPTURE(size.x);
            CAPTURE(layout.sceneName);
            CannedServer server({CannedServer::MakeResponse(
                R"({"code":200,"data":{"profile":{"user":7,"welcome":)" +
                std::to_string(layout.welcomeSteps) + "}}}")});
            const TestFolder folder;
            App app;
            app.log.enable = false;
            AddClientServices(app, {.window = {"", size, true},
                                    .dataFolder = folder.path,
                                    .serverAddress = server.Address()});
            if (layout.welcomeSteps >= 0) app.Get<Storage>().SetString("token", "abc");
            app.Get<Storage>().SetInt("accept", 1);
            const Scenes& scenes = app.Get<Scenes>();
            for (int i = 0; i < 900 && !scenes.IsCurrent(layout.sceneName); ++i) {
                app.RunFrame();
                std::this_thread::sleep_for(std::chrono::milliseconds(1));
            }
            REQUIRE(scenes.IsCurrent(layout.sceneName));
            for (int i = 0; i < 60; ++i) app.RunFrame();  // until the elements are in place
            CheckRects(*scenes.GetCurrentScene()->Child(layout.canvasName), layout.expectedRects);
            CheckTouchAreas(app);
        }
}
