#pragma once
#include "game/guild/GuildService.h"
#include "game/ui/view/UiKit.h"

// The button on the home screen that opens the player's guild or, without one, the list of guilds.
// It is red while something in the guild needs the player's attention.
class HomeGuildButton : public Component {
public:
    explicit HomeGuildButton(Object& object);
    void Start() override;
    void LateUpdate() override;

private:
    void UpdateGuildButtonColors();
    Task<> OpenGuild();

    GuildService& service;
    bool mustUpdateButtonColors = true;
};
