#pragma once
#include "game/guild/GuildService.h"
#include "game/ui/view/UiKit.h"

// The way from home to the player's guild. It is red while something waits there.
class HomeGuildButton : public Component {
public:
    explicit HomeGuildButton(Object& object);
    void Start() override;
    void LateUpdate() override;

private:
    void Paint();
    Task<> OpenGuild();

    GuildService& service;
    bool isDirty = true;
};
