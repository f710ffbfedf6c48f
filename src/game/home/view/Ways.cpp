#include "game/home/view/Ways.h"

#include "game/account/PlayerScreen.h"
#include "game/home/view/Later.h"
#include "game/kit/view/PlaySFX.h"
#include "game/match/Launch.h"
#include "game/match/MatchmakingService.h"

void OpenSeasonalRank(App& app) {
    const std::string why = WhyNot(app, "玩排位赛");
    if (!why.empty()) return app.Get<PlayerScreen>().Alert(why);
    ShowLater(app, "homeRank", "排位赛");
}

void OpenGuildWar(App& app) { ShowLater(app, "homeGuild", "公会战"); }

void OnHost(App& app) {
    PlaySFX(app, "confirm");
    LaunchAtOnce(app, ModeType::HOST);
}
