#include "game/home/view/Ways.h"

#include "game/account/PlayerScreen.h"
#include "game/home/view/Later.h"
#include "game/kit/view/PlaySFX.h"
#include "game/match/Launch.h"
#include "game/match/MatchmakingService.h"

void OpenSeasonalRank(App& app) {
    const auto* matchmaking = app.Find<MatchmakingService>();
    if (matchmaking && matchmaking->IsMatchmaking())
        return app.Get<PlayerScreen>().Alert("匹配中不能玩排位赛……");
    ShowLater(app, "homeRank", "排位赛");
}

void OpenGuildWar(App& app) { ShowLater(app, "homeGuild", "公会战"); }

void OpenFriendsVs(App& app) { ShowLater(app, "homeFriends", "雪球大战"); }

void OnHost(App& app) {
    PlaySFX(app, "confirm");
    app.Get<Data>().mode = ModeType::HOST;
    app.loop.Run(app, [](App& app) -> Task<> { (void)co_await Launch(app); }(app));
}
