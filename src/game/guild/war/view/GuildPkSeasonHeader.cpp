#include "game/guild/war/view/GuildPkSeasonHeader.h"

#include "engine/core/WallClock.h"
#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/data/RichText.h"
#include "game/data/Tables.h"
#include "game/equipment/view/ChooseLoadout.h"
#include "game/guild/view/OpenGuildScreens.h"
#include "game/ranks/view/AlertPvpTreasuresEditor.h"
#include "game/ranks/view/SeasonParts.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/RunInScene.h"

static void ShowWarRewards(App& app) {
    const std::string text =
        "每日奖励\n"
        "完成所有进攻，所有成员获得 50 公会奖励\n"
        "公会战获胜，所有成员再获得 50 公会奖励\n"
        "\n"
        "赛季奖励\n"
        "第 1-5 名：<color=#B69DFF>公会月卡" +
        AttributeIcon(TextIcon::SeasonCard) +
        "</color>、所有成员获得\n"
        "最强限定成就、月尘宝箱 × 10、赛季特效\n"
        "第 6-30 名：所有成员获得\n"
        "限定成就、月尘宝箱 × 5、赛季特效\n";
    ShowAlert(app, text, "奖励").showCloseButton = true;
}

// Opens the editor for the treasures of the boss that copies the player and defends their guild. If
// the set is not complete yet, the editor starts with the treasures for ranked duels.
static Task<> ChooseTreasuresForDefendingBoss(App& app) {
    const auto saved =
        co_await WithLoadingOverlay(app, app.Get<Api>().Call<GetGuildWarTreasureRequest>());
    if (!saved) co_return ToastPlayer(app, noNetworkText);
    std::vector<TreasureMeta> treasures;
    if (saved.data.treasures.size() == PvpTreasures::MaxPvpTreasureCount)
        for (const TreasureItem& item : saved.data.treasures)
            if (const TreasureMeta* row = app.Get<Tables>().FindTreasure(item.ID))
                treasures.push_back(*row);
    Open<AlertPvpTreasuresEditor>(app, "AlertPvpTreasuresEditor")
        .SetInitialTreasures(AlertPvpTreasuresEditor::EditMode::GuildWar, std::move(treasures));
}

static void ShowWarPreparationMenu(App& app) {
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"首领装备", [&app] { ChooseLoadout(app, ItemSchemeType::GuildWar); }},
        {"首领强化", [&app] { RunInScene(app, ChooseTreasuresForDefendingBoss(app)); }}};
}

float GuildPkSeasonHeader::GetHeight(GuildPkState state) { return HasOpponent(state) ? 29.5f : 17; }

GuildPkSeasonHeader::GuildPkSeasonHeader(Object& object) : Component(object) {
    const auto& war = app.Get<GuildWarService>();
    Rect& rect = GetOrAddRect(object);
    AddSeasonHeader(rect, "公会战", FormatSeason(war.season, app.Get<WallClock>().Now()));
    if (HasOpponent(war.GetMyGuildSeasonState())) {
        Rect& progress = rect.AddChild("progressHolder").Place(39, 10.5f, 2, 8.5f);
        progress.Add<Image>("corner", UiKit::whiteLight);
        progress.AddChild("meeting")
            .Place(39, 9, 0, 0.7f)
            .Add<GuildPkProgress>()
            .Show(war.GetTodaysMatchup());
        OneClickRx(progress, [this] { ShowReport(app); });
    }
    AddSeasonButton(rect, 0, "pkReward", "奖励", [&app = app] { ShowWarRewards(app); });
    AddSeasonButton(rect, 1, "pkDefence", "防守", [&app = app] { ShowGuildDefenders(app); });
    AddSeasonButton(rect, 2, "pkPrepare", "备战", [&app = app] { ShowWarPreparationMenu(app); });
    AddSeasonButton(rect, 3, "pkReport", "战报", [&app = app] { ShowReport(app); });
}
