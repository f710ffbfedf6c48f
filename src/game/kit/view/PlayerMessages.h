#pragma once
#include "game/account/PlayerScreen.h"

// Shows the messages on the active scene. Between scenes there is nowhere to show them.
class PlayerMessages : public PlayerScreen {
public:
    explicit PlayerMessages(App& app) : app(app) {}

    void Toast(std::string_view text) override;  // near the top; it goes by itself
    void Alert(std::string_view text) override;
    void ShowLoading(std::string_view text) override;
    void HideLoading() override;

private:
    App& app;
};
