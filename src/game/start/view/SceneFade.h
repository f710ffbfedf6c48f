#pragma once
#include "engine/screen/canvas/ScreenCapture.h"
#include "game/ui/Scenes.h"

// Fades from the last frame of the old scene to the loading screen. A service of the app.
class SceneFade : public WeakRefTarget {
public:
    explicit SceneFade(App& app);
    void FadeOutScene();

private:
    App& app;
    std::unique_ptr<RenderTarget> lastFrame;
};
