#include <doctest/doctest.h>

#include "game/data/Data.h"
#include "game/ui/Scenes.h"

TEST_CASE(
    "a new scene appears in the next frame, and a second change is ignored until it has loaded") {
    App app;
    Data& data = app.Provide<Data>();
    Scenes& scenes = app.Provide<Scenes>(app);
    int transits = 0;
    scenes.Register("LoadScene", [&](Object&) { ++transits; });
    scenes.Register("MainScene", [](Object& scene) { scene.AddChild("home"); });
    scenes.Load("MainScene");
    app.RunFrame();
    REQUIRE(scenes.IsCurrent("MainScene"));
    WeakRef<Object> home = scenes.GetCurrentScene()->Child("home");

    scenes.GoScene(LoadType::LOGIN);
    scenes.GoScene(LoadType::BATTLE);
    CHECK(scenes.IsCurrent("MainScene"));
    app.RunFrame();
    CHECK(scenes.IsCurrent("LoadScene"));
    CHECK(!home);
    CHECK(data.nextScene == LoadType::LOGIN);
    CHECK(transits == 1);

    scenes.Load("MainScene");
    scenes.isLoading = false;
    app.RunFrame();
    CHECK(app.root.Child("scenes")->Children().size() == 1);
    CHECK_THROWS(scenes.Load("NoScene"));
}
