#pragma once
#include "engine/screen/canvas/ScreenCapture.h"
#include "game/ui/Scenes.h"

// A scene that is left melts into the transit scene. A service of the app.
class SceneFade : public WeakRefTarget {
public:
    explicit SceneFade(App& app);
    void Begin();  // once the transit scene has its picture

private:
    App& app;
    std::unique_ptr<RenderTarget> lastFrame;
};
