#pragma once
#include "game/data/Guild.h"
#include "game/ui/view/UiKit.h"

// The guild of a player, on their page. A tap leads there.
class GuildProfileCard : public Component {
public:
    explicit GuildProfileCard(Object& object);
    void SetGuild(const Guild& next);

private:
    Image& icon;
    Label& guildName;
    int guildId = 0;
};
