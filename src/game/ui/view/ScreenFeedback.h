#pragma once
#include "engine/screen/canvas/Rect.h"
#include "game/account/MessageDisplay.h"

// Messages appear over the active scene. Between two scenes, they are ignored.
class ScreenFeedback : public MessageDisplay {
public:
    explicit ScreenFeedback(App& app) : app(app) {}  // shows messages to the player

    // Shows a toast at the top of the screen, where it does not cover what it refers to; in battle,
    // below the elements at the top. It closes by itself, even after a change of the scene.
    void Toast(std::string_view text) override;  // shows a short message that closes by itself
    void HideToast() override;
    void Alert(std::string_view text) override;  // shows a message that the player closes
    void ShowLoading(std::string_view text) override;
    void HideLoading() override;

private:
    App& app;
    WeakRef<Rect> toastContainer;
};
