#include "game/guild/war/view/AttackReporter.h"

#include "game/battle/run/BattleNetClient.h"
#include "game/battle/run/BattleScene.h"
#include "game/battle/run/stories/StoryGuildWar.h"
#include "game/guild/war/GuildWarService.h"
#include "game/kit/view/AlertConfirm.h"
#include "game/kit/view/Loading.h"

static constexpr double retryAfter = 1;

AttackReporter::AttackReporter(Object& scene) : Component(scene) {
    auto& attack = *object.Find<StoryGuildWar>();
    app.Get<BattleScene>().holdsResult = true;
    attack.ended.Listen(*this, [this, &attack] {
        app.Get<GuildWarService>().KeepReport(attack.score, attack.State(), attack.buff);
        app.loop.Run(*this, Report());
    });
}

Task<> AttackReporter::Report() {
    ShowLoading(app, "结算中");
    Task<Outcome<>> sending = app.Get<GuildWarService>().SendKeptReport();
    const Outcome<> answer = co_await sending;
    HideLoading(app);
    if (answer) co_return app.Get<BattleScene>().GetResult();
    if (answer.ending == Ending::Refused) co_return TellWhyNot(answer.message);
    OfferRetry();
}

void AttackReporter::TellWhyNot(const std::string& refusal) {
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringContent = refusal == "NotInSeason" ? "这个赛季结束啦……\n等新赛季再来玩！"
                          : refusal == "AlreadyHasResult" ? "对局已有结果啦！"
                                                          : "结算遇到了一些问题……";
    alert.stringButton = "退出";
    alert.OnClick = [&app = app] { app.Get<BattleNetClient>().ForceQuit(); };
}

// What was kept is sent whenever the game server can be reached again.
void AttackReporter::OfferRetry() {
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringContent = "结算遇到了一些问题……\n先离开的话，联网后会自动补上。";
    alert.stringButton = "重试";
    alert.stringButtonVice = "离开";
    alert.OnClick = [this] {
        app.loop.Delay(*this, retryAfter, [this] { app.loop.Run(*this, Report()); });
    };
    alert.OnClickVice = [&app = app] { app.Get<BattleNetClient>().ForceQuit(); };
}
