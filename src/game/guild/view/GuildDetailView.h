#pragma once
#include "game/guild/view/GuildCard.h"

// A guild's page from its banner down to its members, with everything that the player can do there.
// It fills its rectangle and scrolls.
class GuildDetailView : public Component {
public:
    GuildDetailView(Object& object, GuildDetail detail);

private:
    template <class Card>
    void AddCard(const char* name);
    void UpdateGuildCards();

    const bool isInBattle;
    Rect& content;
    std::vector<GuildCard*> guildCards;
    GuildDetail guild;
};
