#pragma once
#include "engine/screen/canvas/Rect.h"
#include "game/account/MessageDisplay.h"

// Shows messages to the player, over the active scene. While there is none, they are ignored.
class ScreenFeedback : public MessageDisplay {
public:
    explicit ScreenFeedback(App& app) : app(app) {}

    // Shows a short message at the top of the screen. It closes by itself.
    void Toast(std::string_view text) override;
    void HideToast() override;
    // Shows a message that the player closes. During a fight, it is a toast instead.
    void Alert(std::string_view text) override;
    void ShowLoading(std::string_view text) override;
    void HideLoading() override;

private:
    App& app;
    WeakRef<Rect> toastContainer;
};
