#include "game/start/view/SceneFade.h"

SceneFade::SceneFade(App& app) : app(app) {
    app.Get<Scenes>().sceneWillUnload.Listen(*this,
                                             [this](LoadType) { left = TakePicture(this->app); });
}

void SceneFade::Begin() {
    if (left) MeltAway(app, std::move(left), 0.25);
}
