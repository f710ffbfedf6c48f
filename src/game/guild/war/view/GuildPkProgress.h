#pragma once
#include "game/guild/war/GuildWarSeason.h"
#include "game/ui/view/UiKit.h"

// Shows two guilds and their points in a rectangle of 39 by 9 layout units, with the player's own
// guild on the left. A tap on a guild's picture opens its page.
class GuildPkProgress : public Component {
public:
    explicit GuildPkProgress(Object& object);
    void Show(const WarMatchup& matchup);

private:
    struct PointsBar {  // shows a guild's points for attacks or for defending
        Label& text;
        Image& bar;
    };
    struct GuildSide {  // what is shown about one of the two guilds
        Label& name;
        Image& icon;
        PointsBar attack, defense;
        std::int32_t guild = 0;
    };
    Label& AddGuildName(bool isMine);
    GuildSide AddGuildSide(bool isMine);
    PointsBar AddPointsBar(bool isMine, bool isAttack);
    static void Show(GuildSide& side, const WarSide& values);

    const UiKit& ui;
    Rect& rect;  // area with the points, below the names
    GuildSide ownSide, opponent;
};
