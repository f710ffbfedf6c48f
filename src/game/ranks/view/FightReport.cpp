#include "game/ranks/view/FightReport.h"

#include "game/battle/run/BattleNetClient.h"
#include "game/kit/view/AlertConfirm.h"

static constexpr double retryAfter = 1;

void LeaveFight(Component& reporter, const std::string& why, const char* button) {
    auto& alert = Open<Alert>(reporter.app, "Alert");
    alert.stringContent = why;
    alert.stringButton = button;
    alert.OnClick = [&app = reporter.app] { app.Get<BattleNetClient>().ForceQuit(); };
}

void OfferRetry(Component& reporter, std::function<void()> report) {
    App& app = reporter.app;
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringContent = "结算遇到了一些问题……\n先离开的话，联网后会自动补上。";
    alert.stringButton = "重试";
    alert.stringButtonVice = "离开";
    alert.OnClick = [&app, &reporter, report = std::move(report)] {
        app.loop.Delay(reporter, retryAfter, report);
    };
    alert.OnClickVice = [&app] { app.Get<BattleNetClient>().ForceQuit(); };
}
