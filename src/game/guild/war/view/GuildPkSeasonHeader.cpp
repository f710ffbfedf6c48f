#include "game/guild/war/view/GuildPkSeasonHeader.h"

#include "engine/core/WorldTime.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/RichText.h"
#include "game/data/Tables.h"
#include "game/equipment/view/ChooseLoadout.h"
#include "game/guild/war/view/GuildPkDefence.h"
#include "game/guild/war/view/GuildPkReports.h"
#include "game/kit/view/ActionSheet.h"
#include "game/kit/view/Alert.h"
#include "game/kit/view/OneClick.h"
#include "game/kit/view/PlaySFX.h"
#include "game/ranks/view/AlertPvpTreasuresEditor.h"

static void ShowRewards(App& app) {
    const std::string text =
        "每日奖励\n"
        "完成所有进攻，所有成员获得 50 公会奖励\n"
        "公会战获胜，所有成员再获得 50 公会奖励\n"
        "\n"
        "赛季奖励\n"
        "第 1-5 名：<color=#B69DFF>公会月卡" +
        AttributeIcon(14) +
        "</color>、所有成员获得\n"
        "最强限定成就、月尘宝箱 × 10、赛季特效\n"
        "第 6-30 名：所有成员获得\n"
        "限定成就、月尘宝箱 × 5、赛季特效\n";
    ShowAlert(app, text, "奖励").showCloseButton = true;
}

// The treasures that the boss carries in the war; without a full set, those of ranked duels.
static Task<> ChooseTreasures(App& app) {
    std::optional<PlayerWaits> veil(app);
    Task<Outcome<TreasureListData>> asking = app.Get<Api>().GetGuildWarTreasure();
    const Outcome<TreasureListData> saved = co_await asking;
    veil.reset();
    std::vector<TreasureMeta> treasures;
    if (saved && saved.data.treasures.size() == PvpTreasures::MaxPvpTreasureCount)
        for (const TreasureItem& item : saved.data.treasures)
            if (const TreasureMeta* row = app.Get<Tables>().FindTreasure(item.ID))
                treasures.push_back(*row);
    Open<AlertPvpTreasuresEditor>(app, "AlertPvpTreasuresEditor")
        .Setup(AlertPvpTreasuresEditor::EditMode::GuildWar, std::move(treasures));
}

static void Prepare(App& app) {
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"首领装备", [&app] { ChooseLoadout(app, ItemSchemeType::GuildWar); }},
        {"首领强化", [&app] { app.loop.Run(app, ChooseTreasures(app)); }}};
}

float GuildPkSeasonHeader::HeightIn(GuildPkState state) { return IsMeeting(state) ? 26 : 17; }

GuildPkSeasonHeader::GuildPkSeasonHeader(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      war(app.Get<GuildWarService>()),
      rect(RectOf(object)),
      height(rect.size.y / ui.unit) {
    ui.Card(rect).corner = ui.Dp(1.5f);
    rect.AddChild("title")
        .Place(43, 3, 0, 1.5f)
        .Add<Label>("公会战", ui.Font(18, UiKit::title, Align::Centre, true));
    rect.AddChild("timeDescription")
        .Place(43, 2, 0, 4.9f)
        .Add<Label>(SeasonLine(war.season, app.Get<WorldTime>().Now()),
                    ui.Font(13, UiKit::faded, Align::Centre));
    if (IsMeeting(war.GetMyGuildSeasonState())) {
        Rect& progress = rect.AddChild("progressHolder").Place(39, 7, 2, 8.5f);
        progress.Add<Image>("corner", UiKit::whiteLight);
        progress.AddChild("meeting").Place(39, 5, 0, 1).Add<GuildPkProgress>().Show(war.Today());
        OneClickRx(progress, [this] { ShowReport(app); });
    }
    AddButton(0, "pkReward", "奖励", ShowRewards);
    AddButton(1, "pkDefence", "防守", ShowDefence);
    AddButton(2, "pkPrepare", "备战", Prepare);
    AddButton(3, "pkReport", "战报", ShowReport);
}

void GuildPkSeasonHeader::AddButton(int place, const char* picture, const char* text,
                                    void (*action)(App&)) {
    Rect& button = rect.AddChild(picture).Place(9.75f, 8, 2 + 9.75f * float(place), height - 9);
    button.AddChild("icon").Place(4, 4, 2.875f, 0.5f).Add<Image>(picture);
    button.AddChild("text")
        .Place(9.75f, 2.5f, 0, 5)
        .Add<Label>(text, ui.Font(15, UiKit::title, Align::Centre, true));
    OneClickRx(button, [this, action] {
        PlaySFX(app, "tap");
        action(app);
    });
}
