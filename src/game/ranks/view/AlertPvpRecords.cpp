#include "game/ranks/view/AlertPvpRecords.h"

#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/MessageDisplay.h"
#include "game/account/requests/RankedRequests.h"
#include "game/match/MatchmakingService.h"
#include "game/ranks/PvpService.h"
#include "game/ranks/view/OpenRankScreens.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/RunInScene.h"

void AlertPvpRecords::Start() {
    opensWithoutSound = true;
    if (pvpRecords.empty()) {
        Open(32);
        Rect& tip = holder.AddChild("emptyImageTip").Place(15, 11, 14, 7.5f);
        tip.AddChild("boss").Place(11, 11, 2, 0).Add<Image>("pvpBoss");
        holder.AddChild("emptyTextTip")
            .Place(43, 4, 0, 20.5f)
            .Add<Label>("还没有首领战绩", ui.Font(15, UiKit::black, Align::Centre));
        return;
    }
    card.color = UiKit::page;
    Open(68);
    auto& list = holder.AddChild("recordsHolder").Place(43, 68, 0, 0).Add<PvpRecordsList>();
    list.padding = {ui.Dp(1), ui.Dp(2)};
    list.tableData = pvpRecords;
    list.OnUserTap = OnUserTap;
    list.OnRevenge = OnRevenge;
    list.UpdateContents();
}

// Starts a rematch. Loads the season first, because it contains the number of today's duels, on
// which the price depends.
static Task<> StartRematch(App& app, int enemy, int recordId) {
    const std::string reason = WhyBusy(app, "反击");
    if (!reason.empty()) co_return ToastPlayer(app, reason);
    if (co_await FetchRankedSeason(app)) ChallengePlayer(app, enemy, recordId);
}

static Task<> LoadAndOpenPvpRecords(App& app) {
    auto records =
        co_await WithLoadingOverlay(app, app.Get<Api>().Call<GetPvpRecordsLatest10Request>());
    if (!records) co_return ToastPlayer(app, noNetworkText);
    app.Get<PvpService>().rxPvpRecordsUnreadCount.Set(0);
    auto& alert = Open<AlertPvpRecords>(app, "AlertPvpRecords");
    alert.pvpRecords = std::move(records.data.pvpRecords);
    alert.OnUserTap = [&app](int userId, ItemSchemeType loadout) {
        OpenProfile(app, userId, loadout);
    };
    alert.OnRevenge = [&app, &alert](const PvpRecord& record) {
        app.loop.Run(alert, StartRematch(app, record.P1.user, record.id));
    };
}

void OpenPvpRecords(App& app) { RunInScene(app, LoadAndOpenPvpRecords(app)); }
