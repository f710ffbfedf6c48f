#pragma once
#include "engine/screen/canvas/Rect.h"
#include "game/account/MessageDisplay.h"

// Shows the messages on the active scene. Between scenes there is nowhere to show them.
class ScreenFeedback : public MessageDisplay {
public:
    explicit ScreenFeedback(App& app) : app(app) {}

    // Over the bar at the top, and so over nothing that it speaks of; in a battle below what lies
    // there. It goes by itself, even when another scene has come meanwhile.
    void Toast(std::string_view text) override;
    void HideToast() override;
    void Alert(std::string_view text) override;
    void ShowLoading(std::string_view text) override;
    void HideLoading() override;

private:
    App& app;
    WeakRef<Rect> toasts;
};
