#pragma once
#include <functional>

#include "engine/core/App.h"
#include "engine/core/AssetGroups.h"
#include "engine/screen/Window.h"

// A client that nobody sees.
struct Phone {
    Phone();

    // Milliseconds that a logic frame and its picture take, drawn to the last pixel.
    double PictureTime(const std::function<void()>& draw);

    // What this process holds now.
    static double Megabytes();
    static int GlObjects();

    App app;
    Window& window;
    AssetGroups& assets;
};
