#include "game/account/MessageDisplay.h"
#include "game/ranks/Duels.h"
#include "game/ranks/SeasonalRankService.h"
#include "game/ranks/StartDuel.h"
#include "game/ranks/view/OpenRankScreens.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/RunInScene.h"

void ChallengePlayer(App& app, int userId, int revengeRecordId) {
    const auto& rankService = app.Get<SeasonalRankService>();
    const auto start = [=, &app] { RunInScene(app, StartDuel(app, userId, revengeRecordId)); };
    if (rankService.PaidDuel()) return start();
    const int duelsToday = rankService.CountDuelsToday();
    if (duelsToday >= maxDuelsEachDay) return app.Get<MessageDisplay>().Alert(noDuelsLeftText);
    const int price = GetStarCostByBattleTimes(duelsToday);
    if (price == 0) return start();
    ShowQuestion(app, "消耗 <sprite name=\"star\">" + std::to_string(price) + " 来挑战吗？", start);
}
