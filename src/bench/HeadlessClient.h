#pragma once
#include <functional>

#include "engine/core/App.h"
#include "engine/core/AssetGroups.h"
#include "engine/screen/Window.h"

// A client that nobody sees.
struct HeadlessClient {
    HeadlessClient();

    // A logic frame and its picture, drawn to the last pixel.
    void Show(const std::function<void()>& draw);
    double PictureTime(const std::function<void()>& draw);  // of one such, in milliseconds

    // What this process holds now.
    static double Megabytes();
    static int GlObjects();

    App app;
    Window& window;
    AssetGroups& assets;
};
