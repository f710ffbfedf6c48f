#pragma once
#include "game/guild/war/GuildWarService.h"
#include "game/guild/war/view/GuildPkProgress.h"

// The card above the rankings of the guild war: season, today's matchup, and buttons for rewards,
// defence, preparation and reports.
class GuildPkSeasonHeader : public Component {
public:
    explicit GuildPkSeasonHeader(Object& object);

    static float GetHeight(GuildPkState state);  // layout units
};
