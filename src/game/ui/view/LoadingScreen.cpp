#include "game/ui/view/LoadingScreen.h"

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Canvas.h"

// The parent of the canvas is never destroyed, so it keeps its place in the drawing order. Toasts
// that were open before the canvas was added are therefore drawn above it.
static constexpr const char *parentName = "loading", *canvasName = "LoadSceneCanvas";

static Object* FindCanvas(const App& app) {
    const Object* parent = app.root.Child(parentName);
    return parent ? parent->Child(canvasName) : nullptr;
}

Rect& LoadingScreen::AddCanvas(App& app) {
    const Object* previous = FindCanvas(app);
    const bool isProgressOnBottom =
        !previous || previous->Find<LoadingScreen>()->isProgressOnBottom;
    DestroyCanvas(app);
    Object* parent = app.root.Child(parentName);
    if (!parent) parent = &app.root.AddChild(parentName);
    Rect& canvas = parent->AddChild(canvasName).Add<Rect>();
    canvas.Add<LoadingScreen>().isProgressOnBottom = isProgressOnBottom;
    return canvas;
}

void LoadingScreen::DestroyCanvas(App& app) {
    if (Object* canvas = FindCanvas(app)) canvas->Destroy();
}

bool LoadingScreen::CanCloseLoadingScreen(const App& app) {
    const Object* canvas = FindCanvas(app);
    return !canvas || app.loop.clock.realTime >= canvas->Find<LoadingScreen>()->loadingClosableAt;
}

void LoadingScreen::FadeOutLoadingCanvas(App& app) {
    static constexpr double fadeSeconds = 0.3;
    Object* canvas = FindCanvas(app);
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
    Object* canvas = FindCanvas(app);
    Rect* rect = canvas ? canvas->Find<Rect>() : nullptr;
    return rect && rect->acceptsTouches ? *rect : *app.Get<UiKit>().GetCanvas();
}
