#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/UiKit.h"

// Shows a player's guild on their profile. A tap opens the guild's page.
class GuildProfileCard : public Component {
public:
    explicit GuildProfileCard(Object& object);
    void SetGuild(const Guild& guild);

private:
    Image& icon;
    Label& guildName;
    int guildId = 0;
};
