#include "game/start/view/SceneFade.h"

SceneFade::SceneFade(App& app) : app(app) {
    app.Get<Scenes>().sceneWillUnload.Listen(
        *this, [this](LoadType) { lastFrame = CaptureScreen(this->app); });
}

void SceneFade::FadeOutScene() {
    if (lastFrame) FadeOutCapture(app, std::move(lastFrame), 0.25);
}
