#pragma once
#include <functional>

#include "engine/core/App.h"
#include "engine/core/AssetGroups.h"
#include "engine/screen/Window.h"

// A client that draws its frames without a visible window.
struct HeadlessClient {
    HeadlessClient();

    // Runs a frame of the game's logic, and draws it completely.
    void DrawFrame(const std::function<void()>& draw);
    double MeasureFrameTime(const std::function<void()>& draw);  // milliseconds per frame

    // How much memory and how many OpenGL objects this process uses now.
    static double GetUsedMemoryMegabytes();
    static int CountGlObjects();

    App app;
    Window& window;
    AssetGroups& assets;
};
