#include "game/ranks/view/FightReport.h"

#include "game/account/IsFinalResponse.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/run/stories/StoryGuildWar.h"
#include "game/battle/run/stories/StorySeasonRank.h"
#include "game/data/Data.h"
#include "game/data/StructUser.h"
#include "game/guild/war/GuildWarService.h"
#include "game/ranks/SeasonalRankService.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/Loading.h"

// Tells the player why the game server has refused the result. The button leads to the home screen.
static void ShowFightReportError(App& app, std::string_view refusal, const char* button) {
    static constexpr std::pair<std::string_view, const char*> texts[] = {
        {"NotInSeason", "这个赛季结束啦……\n等新赛季再来玩！"},
        {"AlreadyHasResult", "对局已有结果啦！"},
        {"AlreadyHasResultWin", "对局已有结果啦！\n刚刚赢了！"},
        {"AlreadyHasResultLose", "对局已有结果啦！\n刚刚输了……"},
        {"HasNotJoinedGuild", "你不在任何公会中……"},
    };
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringContent = "结算遇到了一些问题……";
    for (const auto& [key, text] : texts)
        if (refusal == key) alert.stringContent = text;
    alert.stringButton = button;
    alert.OnClick = [&app] { app.Get<BattleNetClient>().ForceQuit(); };
}

// Tells the player that the result could not be reported yet. The player can try again or leave.
static void OfferToRetryFightReport(Component& story, std::function<void()> report) {
    static constexpr double retryDelay = 1;
    App& app = story.app;
    auto& alert = ShowQuestion(
        app, "结算遇到了一些问题……\n先离开的话，联网后会自动补上。",
        [&story, report = std::move(report)] { story.app.loop.Delay(story, retryDelay, report); });
    alert.stringButton = "重试";
    alert.stringButtonVice = "离开";
    alert.OnClickVice = [&app] { app.Get<BattleNetClient>().ForceQuit(); };
}

// Sends the result of a ranked duel to the game server and then shows the result screen. `medals`
// is how many medals the player had before the duel.
static Task<> ReportFightResult(StorySeasonRank& duel, int medals) {
    App& app = duel.app;
    ShowLoading(app, "结算中");
    const auto response = co_await app.Get<SeasonalRankService>().SendPendingResult();
    HideLoading(app);
    if (!IsFinalResponse(response))
        co_return OfferToRetryFightReport(
            duel, [&duel, medals] { duel.app.loop.Run(duel, ReportFightResult(duel, medals)); });
    if (!response) co_return ShowFightReportError(app, response.message, "好");
    duel.myScoreAdd = response.data.score;
    duel.willMedalAdd = medals < response.data.medal;
    app.Get<RunEnding>().GetResult();
}

static Task<> ReportFightResult(StoryGuildWar& attack) {
    App& app = attack.app;
    ShowLoading(app, "结算中");
    const auto response = co_await app.Get<GuildWarService>().SendPendingResult();
    HideLoading(app);
    if (response) co_return app.Get<RunEnding>().GetResult();
    if (IsFinalResponse(response)) co_return ShowFightReportError(app, response.message, "退出");
    OfferToRetryFightReport(attack,
                            [&attack] { attack.app.loop.Run(attack, ReportFightResult(attack)); });
}

static void SaveDuelResult(const StorySeasonRank& duel, bool hasWon) {
    if (duel.app.Get<Data>().me)
        duel.app.Get<SeasonalRankService>().SavePendingResult(hasWon, duel.MakeResultRequest());
}

// If the player was signed out during the fight, its result is not reported.
void ReportResultWhenFightEnds(Object& scene) {
    App& app = scene.app;
    auto* duel = scene.Find<StorySeasonRank>();
    auto* attack = scene.Find<StoryGuildWar>();
    if (duel || attack) app.Get<RunEnding>().isResultDelayed = true;
    if (duel) {
        // Stores a victory at once: the phone may close the app before the fight ends.
        app.Get<Fighters>().roomCleared.Listen(*duel,
                                               [&duel = *duel] { SaveDuelResult(duel, true); });
        duel->fightEnded.Listen(*duel, [&app, &duel = *duel] {
            if (!app.Get<Data>().me) return;
            SaveDuelResult(duel, duel.hasWon);
            app.loop.Run(duel, ReportFightResult(duel, app.Get<Data>().me->medal.Get()));
        });
    }
    if (attack)
        attack->fightEnded.Listen(*attack, [&app, &attack = *attack] {
            if (!app.Get<Data>().me) return;
            app.Get<GuildWarService>().SavePendingResult(attack.score, attack.MakeResultRequest(),
                                                         attack.remainingBuffs);
            app.loop.Run(attack, ReportFightResult(attack));
        });
}
