#pragma once
#include "game/guild/view/GuildCard.h"

// A guild from its banner down to its members, with all that the player may do there. It fills its
// rectangle, and scrolls. The player's own guild follows each change that GuildService hears of.
class GuildDetailView : public Component {
public:
    GuildDetailView(Object& object, GuildDetail detail);

private:
    template <class Card>
    void AddCard(const char* name);
    void Refresh();

    const bool isInBattle;
    Rect& content;
    std::vector<GuildCard*> cards;
    GuildDetail guild;
};
