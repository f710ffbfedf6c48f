#pragma once
#include "game/guild/view/GuildCard.h"

// The cards of a guild's page, from its picture and name down to its members. They fill the
// component's rectangle and scroll.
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
