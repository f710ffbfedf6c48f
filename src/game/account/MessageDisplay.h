#pragma once
#include <string_view>

#include "engine/core/App.h"

// What the player sees while the game server is asked. Clients provide one; servers have none.
class MessageDisplay {
public:
    virtual ~MessageDisplay() = default;
    virtual void Toast(std::string_view text) = 0;
    virtual void HideToast() = 0;                         // which is untrue by now
    virtual void Alert(std::string_view text) = 0;        // until it is tapped away
    virtual void ShowLoading(std::string_view text) = 0;  // a veil that takes all touches
    virtual void HideLoading() = 0;

    int waits = 0;  // how many PlayerWaits there are
};

inline void ToastPlayer(const App& app, std::string_view text) {
    if (auto* screen = app.Find<MessageDisplay>()) screen->Toast(text);
}

// The veil lies over the screen as long as one of these lives, and so no longer than the work that
// holds it.
class LoadingOverlay {
public:
    explicit LoadingOverlay(const App& app) : app(app) {
        auto* screen = app.Find<MessageDisplay>();
        if (!screen) return;
        ++screen->waits;
        screen->ShowLoading("加载中");
    }
    ~LoadingOverlay() {
        auto* screen = app.Find<MessageDisplay>();
        if (screen && --screen->waits == 0) screen->HideLoading();
    }
    LoadingOverlay(const LoadingOverlay&) = delete;

private:
    const App& app;
};

template <class T>
Task<T> WithLoadingOverlay(const App& app, Task<T> work) {
    const LoadingOverlay waits(app);
    co_return co_await work;
}
