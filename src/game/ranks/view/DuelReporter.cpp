#include "game/ranks/view/DuelReporter.h"

#include <algorithm>

#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/stories/StorySeasonRank.h"
#include "game/kit/view/AlertConfirm.h"
#include "game/kit/view/Loading.h"
#include "game/ranks/SeasonalRankService.h"

static constexpr double retryAfter = 1;

DuelReporter::DuelReporter(Object& scene)
    : Component(scene), duel(*object.Find<StorySeasonRank>()) {
    app.Get<BattleScene>().holdsResult = true;
    duel.ended.Listen(*this, [this] {
        app.Get<SeasonalRankService>().KeepReport(duel.hasWon, duel.State());
        app.loop.Run(*this, Report());
    });
}

Task<> DuelReporter::Report() {
    ShowLoading(app, "结算中");
    const int medals = app.Get<Data>().me->medal.Get();
    Task<SeasonalRankService::Answer> sending = app.Get<SeasonalRankService>().SendKeptReport();
    const SeasonalRankService::Answer answer = co_await sending;
    HideLoading(app);
    if (answer.ending == Ending::Refused) co_return TellWhyNot(answer.message);
    if (!answer) co_return OfferRetry();
    duel.myScoreAdd = answer.data.score;
    duel.willMedalAdd = medals < answer.data.medal;
    app.Get<BattleScene>().GetResult();
}

void DuelReporter::TellWhyNot(const std::string& refusal) {
    static constexpr std::pair<const char*, const char*> words[] = {
        {"NotInSeason", "这个赛季结束啦……\n等新赛季再来玩！"},
        {"AlreadyHasResult", "对局已有结果啦！"},
        {"AlreadyHasResultWin", "对局已有结果啦！\n刚刚赢了！"},
        {"AlreadyHasResultLose", "对局已有结果啦！\n刚刚输了…"},
    };
    const auto* found =
        std::ranges::find(words, refusal, &std::pair<const char*, const char*>::first);
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringContent = found == std::end(words) ? "结算遇到了一些问题……" : found->second;
    alert.stringButton = "好";
    alert.OnClick = [&app = app] { app.Get<BattleNetClient>().ForceQuit(); };
}

// What was kept is sent whenever the game server can be reached again.
void DuelReporter::OfferRetry() {
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringContent = "结算遇到了一些问题……\n先离开的话，联网后会自动补上。";
    alert.stringButton = "重试";
    alert.stringButtonVice = "离开";
    alert.OnClick = [this] {
        app.loop.Delay(*this, retryAfter, [this] { app.loop.Run(*this, Report()); });
    };
    alert.OnClickVice = [&app = app] { app.Get<BattleNetClient>().ForceQuit(); };
}
