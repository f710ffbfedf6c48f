#pragma once
#include "game/ui/view/UiKit.h"

// The loading screen between two scenes, which LoadScene fills. It stays above the next scene until
// that scene calls DestroyCanvas or FadeOutLoadingCanvas. The scene should do so when it is ready
// and CanCloseLoadingScreen returns true.
struct LoadingScreen : Component {
    using Component::Component;
    // The next scene should not close the loading screen before this time of `Clock::realTime`.
    double loadingClosableAt = 0;
    // When the app starts, the progress bar is higher than usual, above the legal notices. If
    // another loading screen follows at once, its bar has the same height.
    bool isProgressOnBottom = true;

    static Rect& AddCanvas(App& app);
    static void DestroyCanvas(App& app);
    static void FadeOutLoadingCanvas(App& app);
    static bool CanCloseLoadingScreen(const App& app);
    // Returns the canvas on which new alerts are visible. This is the loading screen as long as it
    // covers the next scene, and otherwise the canvas of the current scene.
    static Rect& GetTopCanvas(App& app);
};
