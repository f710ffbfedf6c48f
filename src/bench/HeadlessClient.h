#pragma once
#include <functional>

#include "engine/core/App.h"
#include "engine/core/AssetGroups.h"
#include "engine/screen/Window.h"

// A client without a visible window.
struct HeadlessClient {
    HeadlessClient();

    // Runs a frame of the game's logic, and draws it completely.
    void Show(const std::function<void()>& draw);
    double PictureTime(const std::function<void()>& draw);  // milliseconds per frame

    // Resources that this process uses now.
    static double Megabytes();
    static int GlObjects();

    App app;
    Window& window;
    AssetGroups& assets;
};
