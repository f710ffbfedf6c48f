#pragma once
#include "engine/core/AssetGroups.h"
#include "engine/core/ResourceFolder.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"
#include "engine/screen/canvas/Label.h"

// A client with an invisible window.
struct CanvasClient {
    explicit CanvasClient(glm::ivec2 size = {540, 960}, float keyboard = 0)
        : window(app.Provide<Window>(app, Window::Settings{"", size, true, keyboard})) {
        auto& assets = app.Provide<AssetGroups>(ResourceFolder() / "AssetBundles", false, app.log);
        assets.InitDependenceTextureAndFont();
        assets.InitDependence();
        canvas = &app.Provide<Canvas>(app);
    }

    void Play(int frames) {
        while (frames-- > 0) app.RunFrame();
    }

    void SendTouch(FingerEvent::Phase phase, glm::vec2 position, int finger = 0) {
        window.fingerTouched.Emit({finger, phase, position});
    }
    void Tap(glm::vec2 position) {
        SendTouch(FingerEvent::Down, position);
        Play(2);
        SendTouch(FingerEvent::Up, position);
        Play(1);
    }
    void Tap(const Rect& rect) { Tap(rect.GetScreenBox().Middle()); }

    App app;
    Window& window;
    Canvas* canvas;
    Rect& root = app.root.AddChild("page").Add<Rect>();
};
