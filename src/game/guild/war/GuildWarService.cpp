#include "game/guild/war/GuildWarService.h"

#include "engine/core/WorldTime.h"
#include "game/data/GuildRules.h"
#include "game/guild/GuildService.h"

GuildWarService::GuildWarService(App& app) : app(app), data(app.Get<Data>()) {
    app.Get<Api>().loggedOut.Listen(*this, [this] { season = {}; });
}

std::int32_t GuildWarService::MyGuildId() const {
    if (!data.me) return 0;
    const std::optional<Guild>& guild = data.me->guild.Get();
    return guild ? guild->id : 0;
}

Task<Outcome<>> GuildWarService::GetGuildPkSeasonInfoAsync() {
    const std::int32_t guild = MyGuildId();
    Task<Outcome<GuildPkSeason>> asking = app.Get<Api>().GuildPkSeasonInfoGetAsync();
    Outcome<GuildPkSeason> answer = co_await asking;
    if (answer && guild == MyGuildId()) {
        season = std::move(answer.data);
        told.Emit();
    }
    co_return {answer.ending, answer.code, answer.message};
}

GuildPkState GuildWarService::GetMyGuildSeasonState() const {
    return ::GetMyGuildSeasonState(season, MyGuildId(), app.Get<WorldTime>().Now());
}

Guild4Pk GuildWarService::GetMyGuild4Pk() const {
    constexpr int firstScore = 1000;
    if (season.myRankInfo) return *season.myRankInfo;
    const GuildDetail mine = app.Get<GuildService>().myGuild.Get().value_or(GuildDetail{});
    return {mine.guild.id,   firstScore,
            mine.rank,       mine.guild.avatar,
            mine.guild.name, IsMonthlyCardAvailable(mine.guild, app.Get<WorldTime>().Now())};
}
