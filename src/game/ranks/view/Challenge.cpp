#include "game/account/MessageDisplay.h"
#include "game/ranks/Duels.h"
#include "game/ranks/SeasonalRankService.h"
#include "game/ranks/StartDuel.h"
#include "game/ranks/view/Pages.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/RunInScene.h"

void Challenge(App& app, int userId, int revengeRecordId) {
    const auto& season = app.Get<SeasonalRankService>();
    const auto start = [=, &app] { RunInScene(app, StartDuel(app, userId, revengeRecordId)); };
    if (season.PaidDuel()) return start();
    const int today = season.DuelsToday();
    if (today >= duelsEachDay) return app.Get<MessageDisplay>().Alert(noDuelsLeftText);
    const int price = GetStarCostByBattleTimes(today);
    if (price == 0) return start();
    ShowQuestion(app, "消耗 <sprite name=\"star\">" + std::to_string(price) + " 来挑战吗？", start);
}
