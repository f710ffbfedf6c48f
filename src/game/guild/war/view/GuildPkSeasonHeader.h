#pragma once
#include "game/guild/war/GuildWarService.h"
#include "game/guild/war/view/GuildPkProgress.h"

// The card above the war's rankings: the season, today's meeting, and the ways to rewards, defence,
// preparation and reports.
class GuildPkSeasonHeader : public Component {
public:
    explicit GuildPkSeasonHeader(Object& object);

    static float HeightIn(GuildPkState state);  // units
};
