#pragma once
#include "engine/core/App.h"
#include "engine/core/AssetGroups.h"
#include "engine/core/ResourceFolder.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Touch.h"
#include "game/battle/run/view/GraphicsServices.h"
#include "game/data/Tables.h"

// A client with an offscreen window, which can show all 3D models and effects of the game.
struct OffscreenClient {
    OffscreenClient()
        : window(
              app.Provide<Window>(app, Window::Settings{.size = {54, 96}, .isOffscreen = true})) {
        auto& assets = app.Provide<AssetGroups>(ResourceFolder() / "AssetBundles", false, app.log);
        assets.InitDependence();
        assets.LoadABFromBattleScene(0);
        app.Provide<Tables>(ResourceFolder());
        app.Provide<Touch>(app);
        RegisterGraphicsServices(app);
        app.log.writeLine = [this](std::string_view line) { log += line; };
    }

    void Play(double seconds) {
        for (int i = 0; i < int(seconds * 60 + 0.5); ++i) app.RunFrame();
    }

    App app;
    Window& window;
    std::string log;
};
