#include "game/account/MessageDisplay.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/match/Launch.h"
#include "game/match/MatchmakingService.h"
#include "game/ranks/view/OpenRankScreens.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/RunInScene.h"
#include "game/ui/view/UiKit.h"

static Task<> OpenRankedSeason(App& app) {
    if (co_await FetchRankedSeason(app)) OpenRankedDuelScreen(app);
}

void OpenSeasonalRank(App& app) {
    const std::string reason = WhyBusy(app, "玩排位赛");
    if (!reason.empty()) return app.Get<MessageDisplay>().Alert(reason);
    RunInScene(app, OpenRankedSeason(app));
}

void OnHost(App& app) {
    PlaySFX(app, "confirm");
    RunInScene(app, LaunchWithoutSearch(app, ModeType::HOST));
}
