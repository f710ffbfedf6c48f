#include "engine/core/WallClock.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/Api.h"
#include "game/account/IsFinalResponse.h"
#include "game/account/MessageDisplay.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/match/MatchmakingService.h"
#include "game/ranks/Duels.h"
#include "game/ranks/view/AlertSeasonalRankMatched.h"
#include "game/ranks/view/OpenRankScreens.h"
#include "game/ranks/view/SeasonParts.h"
#include "game/ranks/view/SeasonalRankHeader.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/Screen.h"

namespace {

void ShowPlayerRow(SeasonLeaderboardCard& card, const SeasonalRankInfo& player) {
    card.Show({player.rank, player.image, player.name, player.cardValid, player.score});
    card.onClick = [&app = card.app, id = player.user] {
        OpenProfile(app, id, ItemSchemeType::SeasonRank);
    };
}

class RankedPlayerRow : public TableViewCell<SeasonalRankInfo> {
public:
    explicit RankedPlayerRow(Object& object)
        : TableViewCell(object),
          card(rect.AddChild("holder").Place(43, 6.5f, 2, 0).Add<SeasonLeaderboardCard>()) {}
    void UpdateContent(const SeasonalRankInfo& player) override { ShowPlayerRow(card, player); }

private:
    SeasonLeaderboardCard& card;
};

class SeasonLeaderboard : public TableView<SeasonalRankInfo> {
public:
    SeasonLeaderboard(Object& object, bool isGroupLeaderboard);
    void Start() override;  // fills the list when it is shown for the first time

private:
    static constexpr float rowHeight = 7.5f;  // in layout units

    Cell& MakeCell(Object& object) override { return object.Add<RankedPlayerRow>(); }
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }
    void Show(std::vector<SeasonalRankInfo> players);
    Task<Pager::PageResult> Load();

    SeasonalRankService& rankService;
    const bool isGroupLeaderboard;  // true: only players of the signed-in player's group
    Rect& hint;
};

SeasonLeaderboard::SeasonLeaderboard(Object& object, bool isGroupLeaderboard)
    : TableView(object),
      rankService(app.Get<SeasonalRankService>()),
      isGroupLeaderboard(isGroupLeaderboard),
      hint(rect.AddChild("hint").Place(43, 6, 2, 6)) {
    const auto& ui = app.Get<UiKit>();
    padding = glm::vec2(ui.Dp(1));
    hint.Add<Label>("还没有人上榜", ui.Font(15, UiKit::faded, Align::Centre));
    hint.SetVisible(false);
}

void SeasonLeaderboard::Start() {
    if (isGroupLeaderboard)
        return rankService.playersInMyGroup.Watch(*this,
                                                  [this](const auto& group) { Show(group); });
    const float preloadDistance = app.Get<UiKit>().Dp(3 * rowHeight);
    auto& pager = object.Add<Pager>(preloadDistance, [this](int) { return Load(); });
    rankService.season.Watch(*this, [this, &pager](const SeasonalRankTime&) {
        tableData.clear();
        UpdateContents();
        pager.Restart();
    });
}

void SeasonLeaderboard::Show(std::vector<SeasonalRankInfo> players) {
    tableData = std::move(players);
    hint.SetVisible(tableData.empty());
    UpdateContents();
}

Task<Pager::PageResult> SeasonLeaderboard::Load() {
    const SeasonalRankTime now = rankService.season.Get();
    const int last = tableData.empty() ? 0 : tableData.back().rank;
    const auto page = co_await app.Get<Api>().Call<LoadAllSeasonalRankRequest>(last);
    if (!page || rankService.season.Get() != now) co_return Pager::PageResult::Failed;
    const std::vector<SeasonalRankInfo> newPlayers =
        page.data.rankInfos.value_or(std::vector<SeasonalRankInfo>());
    std::vector<SeasonalRankInfo> all = tableData;
    all.insert(all.end(), newPlayers.begin(), newPlayers.end());
    Show(std::move(all));
    co_return newPlayers.empty() ? Pager::PageResult::Last : Pager::PageResult::More;
}

class SeasonalRankScreen : public Screen {
public:
    explicit SeasonalRankScreen(Object& object);
    void Start() override;

private:
    SeasonalRankInfo GetMyLeaderboardRow() const;
    int GetDaysLeft() const { return season.GetSeasonDaysLeft(app.Get<WallClock>().Now()); }
    void UpdateFightButton();
    Task<> FindOpponents();

    SeasonalRankService& season;
};

SeasonalRankScreen::SeasonalRankScreen(Object& object)
    : Screen(object), season(app.Get<SeasonalRankService>()) {
    titleType = TitleType::BUTTON;
}

void SeasonalRankScreen::Start() {
    Screen::Start();
    holder.AddChild("header").Place(43, 26, 2, 1).Add<SeasonalRankHeader>();
    const SeasonLeaderboards leaderboards = AddSeasonLeaderboards(holder, 28);
    leaderboards.groupLeaderboardRect.Add<SeasonLeaderboard>(true);
    leaderboards.allLeaderboardRect.Add<SeasonLeaderboard>(false);
    auto& myRow = leaderboards.myRowRect.Add<SeasonLeaderboardCard>();
    const auto show = [this, &myRow](const auto&) {
        ShowPlayerRow(myRow, GetMyLeaderboardRow());
        UpdateFightButton();
    };
    app.Get<Data>().account.Watch(*this, &StructMe::timestamp, show);
    app.Get<Data>().account.Watch(*this, &MyAccount::season, show);
    season.season.Watch(*this, show);
    onButton.Listen(*this, [this] { app.loop.Run(*this, FindOpponents()); });
}

SeasonalRankInfo SeasonalRankScreen::GetMyLeaderboardRow() const {
    const Data& data = app.Get<Data>();
    const SeasonalRankStatus& status = data.account.Get().season;
    const auto& profile = data.me->profile;
    return {data.MyUserId(), status.myRank,
            profile.name,    profile.images.empty() ? "" : profile.images[0],
            status.myScore,  data.me->HasSeasonCard(app.Get<WallClock>().Now())};
}

void SeasonalRankScreen::UpdateFightButton() {
    const int duelsToday = season.CountDuelsToday(), price = GetStarCostByBattleTimes(duelsToday);
    if (GetDaysLeft() < 1) return SetFightButton(navigationBar, "赛季已结束", false);
    if (season.PaidDuel()) return SetFightButton(navigationBar, "开始排位", true);
    if (duelsToday >= maxDuelsEachDay) return SetFightButton(navigationBar, "今天已达上限", false);
    const std::string details = price > 0 ? "<sprite name=\"star\">" + std::to_string(price)
                                          : "(" + std::to_string(freeDuelsEachDay - duelsToday) +
                                                "/" + std::to_string(freeDuelsEachDay) + ")";
    SetFightButton(navigationBar, "开始排位 <size=90%>" + details + "</size>", true);
}

Task<> SeasonalRankScreen::FindOpponents() {
    if (GetDaysLeft() < 1) co_return;
    if (const auto paid = season.PaidDuel())
        co_return ChallengePlayer(app, paid->enemy, paid->revengeRecordId);
    if (season.CountDuelsToday() >= maxDuelsEachDay) co_return;
    const auto found = co_await WithLoadingOverlay(app, season.FindOpponents());
    if (!found) co_return ToastPlayer(app, noNetworkText);
    auto& alert = Open<AlertSeasonalRankMatched>(app, "AlertSeasonalRankMatched");
    alert.offeredOpponents = found.data.infoEnemies;
    const SeasonalRankStatus& status = app.Get<Data>().account.Get().season;
    alert.myRank = status.myRank;
    alert.myScore = status.myScore;
    alert.OnUserTap = [&app = app](int user) {
        OpenProfile(app, user, ItemSchemeType::SeasonRank);
    };
    alert.OnEnemySelected = [&app = app](int user) {
        const std::string reason = WhyBusy(app, "玩排位赛");
        if (!reason.empty()) return app.Get<MessageDisplay>().Alert(reason);
        ChallengePlayer(app, user);
    };
}

}  // namespace

Task<bool> FetchRankedSeason(App& app) {
    const auto isLoaded =
        co_await WithLoadingOverlay(app, app.Get<SeasonalRankService>().LoadMySeasonalRank());
    if (!isLoaded) ToastPlayer(app, noNetworkText);
    co_return isLoaded;
}

void OpenRankedDuelScreen(App& app) { Open<SeasonalRankScreen>(app, "VCSeasonalRank").Show(); }
