#include "game/ui/view/LoadingScreen.h"

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Canvas.h"

static constexpr const char* canvasName = "LoadSceneCanvas";

Rect& LoadingScreen::AddCanvas(App& app) {
    DestroyCanvas(app);
    Rect& canvas = app.root.AddChild(canvasName).Add<Rect>();
    canvas.Add<LoadingScreen>();
    return canvas;
}

void LoadingScreen::DestroyCanvas(App& app) {
    if (Object* canvas = app.root.Child(canvasName)) canvas->Destroy();
}

bool LoadingScreen::CanCloseLoadingScreen(const App& app) {
    const Object* canvas = app.root.Child(canvasName);
    return !canvas || app.loop.clock.realTime >= canvas->Find<LoadingScreen>()->loadingClosableAt;
}

void LoadingScreen::FadeOutLoadingCanvas(App& app) {
    static constexpr double fadeSeconds = 0.3;
    Object* canvas = app.root.Child(canvasName);
    if (!canvas) return;
    Rect& rect = *canvas->Find<Rect>();
    // touches already go to the next scene, although the loading screen still covers it
    rect.acceptsTouches = false;
    app.Get<Canvas>().coveringElement = {};
    AnimateValue<float>(
        app.loop, rect, 1, 0, fadeSeconds, [&rect](float now) { rect.alpha = now; },
        [canvas] { canvas->Destroy(); });
}

Rect& LoadingScreen::GetTopCanvas(App& app) {
    Object* canvas = app.root.Child(canvasName);
    Rect* rect = canvas ? canvas->Find<Rect>() : nullptr;
    return rect && rect->acceptsTouches ? *rect : *app.Get<UiKit>().GetCanvas();
}
