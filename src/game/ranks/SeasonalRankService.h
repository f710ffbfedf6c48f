#pragma once
#include "engine/core/App.h"
#include "game/data/SeasonalRank.h"

// How the signed-in player stands in the ranked season: as the game server last told it, with what
// was claimed and bought since. A service of the app.
class SeasonalRankService : public Tracked {
public:
    explicit SeasonalRankService(App& app) : app(app) {}

    Task<bool> LoadMySeasonalRank();
    void SetMySeasonalRankInfo(const SeasonalRank& rank);

    Property<SeasonalRankTime> season;
    Property<SeasonalRankStatus> status;

    // The last day counts; 0 before the season and after it.
    int SeasonLeftDays(std::int64_t now) const;

private:
    App& app;
};
