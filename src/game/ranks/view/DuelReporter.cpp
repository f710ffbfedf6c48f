#include "game/ranks/view/DuelReporter.h"

#include <algorithm>

#include "game/account/Answered.h"
#include "game/battle/run/RunEnding.h"
#include "game/battle/run/stories/StorySeasonRank.h"
#include "game/kit/view/Loading.h"
#include "game/ranks/SeasonalRankService.h"
#include "game/ranks/view/FightReport.h"

DuelReporter::DuelReporter(Object& scene)
    : Component(scene), duel(*object.Find<StorySeasonRank>()) {
    app.Get<RunEnding>().holdsResult = true;
    duel.ended.Listen(*this, [this] {
        app.Get<SeasonalRankService>().KeepReport(duel.hasWon, duel.State());
        app.loop.Run(*this, Report(app.Get<Data>().me->medal.Get()));
    });
}

Task<> DuelReporter::Report(int medals) {
    ShowLoading(app, "结算中");
    const SeasonalRankService::Answer answer =
        co_await app.Get<SeasonalRankService>().SendKeptReport();
    HideLoading(app);
    if (!IsAnswered(answer))
        co_return OfferRetry(*this, [this, medals] { app.loop.Run(*this, Report(medals)); });
    if (!answer) co_return TellWhyNot(answer.message);
    duel.myScoreAdd = answer.data.score;
    duel.willMedalAdd = medals < answer.data.medal;
    app.Get<RunEnding>().GetResult();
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
    LeaveFight(*this, found == std::end(words) ? "结算遇到了一些问题……" : found->second, "好");
}
