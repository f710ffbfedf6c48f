/*
 * Fills the header of the ranked duels screen with a line about the season, the progress towards
 * the next duel reward and four buttons. The line and the progress are computed afresh from the
 * account, the season and the clock whenever a watched value changes. ShowDuelProgress works on
 * elements that AddDuelProgress creates, so the latter has to run first.
 */
#include "game/ranks/view/SeasonalRankHeader.h"

#include "engine/core/WallClock.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/equipment/view/ChooseLoadout.h"
#include "game/home/LevelUnlocks.h"
#include "game/ranks/Seasons.h"
#include "game/ranks/view/AlertPvpRecords.h"
#include "game/ranks/view/AlertPvpTreasuresEditor.h"
#include "game/ranks/view/OpenRankScreens.h"
#include "game/ranks/view/SeasonParts.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"

static void ShowRankedRewards(App& app) { ShowAlert(app, std::string(rankedRewardsText), "奖励"); }

SeasonalRankHeader::SeasonalRankHeader(Object& object)
    : Component(object),
      rankService(app.Get<SeasonalRankService>()),
      barWidth(app.Get<UiKit>().Dp(33)) {
    Rect& rect = GetOrAddRect(object);
    Label& line = AddSeasonHeader(rect, "排位赛", "");
    // Must come before the watches below, since their callback uses the label and bar pointers
    // that are set here.
    AddDuelProgress(rect.AddChild("progressHolder").Place(39, 8, 2, 8));
    const auto show = [this, &line](const auto&) {
        const std::int64_t now = app.Get<WallClock>().Now();
        line.text =
            FormatSeason(rankService.season.Get().season, rankService.GetSeasonDaysLeft(now), now);
        ShowDuelProgress();
    };
    // The days left depend on the clock, which triggers nothing by itself. A change of the
    // account's timestamp is taken as the occasion to compute them again.
    app.Get<Data>().account.Watch(*this, &StructMe::timestamp, show);
    rankService.season.Watch(*this, show);
    AddSeasonButton(rect, 0, "pkReward", "奖励", [&app = app] { ShowRankedRewards(app); });
    AddSeasonButton(rect, 1, "rankLook", "装备",
                    [&app = app] { ChooseLoadout(app, ItemSchemeType::SeasonRank); });
    AddSeasonButton(rect, 2, "rankTreasures", "强化", [&app = app] {
        Open<AlertPvpTreasuresEditor>(app, "AlertPvpTreasuresEditor")
            .SetInitialTreasures(AlertPvpTreasuresEditor::EditMode::Pvp);
    });
    AddSeasonButton(rect, 3, "pkReport", "战绩", [&app = app] { OpenPvpRecords(app); });
}

void SeasonalRankHeader::AddDuelProgress(Rect& block) {
    const auto& ui = app.Get<UiKit>();
    block.Add<Image>("corner", UiKit::whiteLight);
    block.AddChild("titleIcon").Place(2.5f, 2.5f, 3, 1.2f).Add<Image>("moon");
    title = &block.AddChild("title")
                 .Place(20, 2.5f, 6, 1.2f)
                 .Add<Label>("", ui.Font(13, UiKit::title, Align::Left, true));
    count = &block.AddChild("count")
                 .Place(10, 2.5f, 26, 1.2f)
                 .Add<Label>("", ui.Font(13, UiKit::black, Align::Right, true));
    Rect& track = block.AddChild("bar").Place(33, 1.8f, 3, 4.6f);
    track.Add<Image>("", UiKit::grayDeep).cornerRadius = ui.Dp(0.9f);
    // Gets no size here, because ShowDuelProgress sets its width from the number of duels.
    progressBar = &track.AddChild("fill");
    progressBar->Add<Image>("", UiKit::purple).cornerRadius = ui.Dp(0.9f);
    OnTap(block, [this] { OpenSeasonRewards(app); });
    // Stays at the end of the method, after all three pointers are set. It catches new duels and
    // claimed rewards, which change the season record.
    app.Get<Data>().account.Watch(*this, &MyAccount::season,
                                  [this](const auto&) { ShowDuelProgress(); });
}

void SeasonalRankHeader::ShowDuelProgress() {
    const int days = rankService.GetSeasonDaysLeft(app.Get<WallClock>().Now());
    // Takes the days left as well as the record, so the result can depend on how much of the
    // season remains.
    const DuelReward next = GetNextDuelReward(app.Get<Data>().account.Get().season, days);
    title->text = next.isRewardReady ? "领取奖励" : "对局奖励";
    count->text =
        std::to_string(next.duelsSinceReward) + " / " + std::to_string(DuelReward::duelsPerReward);
    // Hides the bar at zero instead of drawing a rounded shape without width.
    progressBar->SetVisible(next.duelsSinceReward > 0);
    // The width is the share of duels done: if a reward took 5 duels, 2 of them would fill 13.2 of
    // the 33 units. `barWidth` must equal the width of the track in AddDuelProgress, or a full bar
    // would end too early or stick out. The conversion to float keeps the fraction.
    progressBar->setTransform(barWidth * float(next.duelsSinceReward) / DuelReward::duelsPerReward,
                              app.Get<UiKit>().Dp(1.8f), 0, 0);
}
