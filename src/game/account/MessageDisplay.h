#pragma once
#include <string_view>

#include "engine/core/App.h"

// Shows messages and the loading overlay to the player. Only clients have this service.
class MessageDisplay {
public:
    virtual ~MessageDisplay() = default;
    virtual void Toast(std::string_view text) = 0;
    virtual void HideToast() = 0;  // call this if the text is no longer correct
    // Shows a dialog, or in battle only a toast.
    virtual void Alert(std::string_view text) = 0;
    // Shows an overlay that blocks touches.
    virtual void ShowLoading(std::string_view text) = 0;
    virtual void HideLoading() = 0;

    int loadingOverlayCount = 0;
};

inline void ToastPlayer(const App& app, std::string_view text) {
    if (auto* display = app.Find<MessageDisplay>()) display->Toast(text);
}

// Shows the loading overlay, and hides it when the last object of this class is destroyed. Create
// it in the coroutine that does the work: then it disappears even if the work is cancelled.
class LoadingOverlay {
public:
    explicit LoadingOverlay(const App& app) : app(app) {
        auto* display = app.Find<MessageDisplay>();
        if (!display) return;
        ++display->loadingOverlayCount;
        display->ShowLoading("加载中");
    }
    ~LoadingOverlay() {
        auto* display = app.Find<MessageDisplay>();
        if (display && --display->loadingOverlayCount == 0) display->HideLoading();
    }
    LoadingOverlay(const LoadingOverlay&) = delete;

private:
    const App& app;
};

template <class T>
Task<T> WithLoadingOverlay(const App& app, Task<T> work) {
    const LoadingOverlay overlay(app);
    co_return co_await work;
}
