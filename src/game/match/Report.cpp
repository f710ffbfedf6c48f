#include "game/match/Report.h"

#include "game/account/Api.h"
#include "game/account/PlayerScreen.h"
#include "game/battle/run/BattleData.h"

void SendReport(App& app, ReportReason reason) {
    ToastPlayer(app, "举报好了！会尽快处理的！");
    const BattleData& battle = app.Get<BattleData>();
    if (const StructUser* companion = battle.GetFriendUserData())
        app.Get<Api>().Report(companion->userId, battle.info.dialogueFriend,
                              static_cast<int>(reason));
}
