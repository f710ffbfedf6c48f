#pragma once
#include "game/account/Api.h"
#include "game/guild/war/GuildWarSeason.h"

// The season of the guild war, as the game server last told it to the signed-in player. A service
// of the app.
class GuildWarService : public Tracked {
public:
    explicit GuildWarService(App& app);

    Task<Outcome<>> GetGuildPkSeasonInfoAsync();  // a failure leaves what was known
    GuildPkSeason season;
    Event<> told;

    std::int32_t MyGuildId() const;
    GuildPkState GetMyGuildSeasonState() const;
    WarMeeting Today() const { return MeetingOf(season.status, MyGuildId()); }
    Guild4Pk GetMyGuild4Pk() const;  // the own row of the ranking

    // From then on the next battle is the attack. Its result goes with the token.
    Task<Outcome<>> GuildPkBattleStartAsync();
    std::string token;

private:
    App& app;
    Data& data;
};
