/*
 * Builds the level and equipment leaderboards, with separate tabs for province and world if the
 * player's profile has a province. RankScreen creates a list for each scope, and the list's pager
 * calls Load for one page at a time. Load appends the players, computes their ranks from
 * everything loaded so far and adds the matching rows. The first page also brings the signed-in
 * player's own rank, which goes to a row fixed at the bottom of the screen.
 */
#include "engine/core/WallClock.h"
#include "game/account/Api.h"
#include "game/data/Data.h"
#include "game/data/LookScore.h"
#include "game/data/PlayerLevel.h"
#include "game/data/RichText.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/data/UserData.h"
#include "game/ranks/Leaderboard.h"
#include "game/ranks/view/OpenRankScreens.h"
#include "game/ranks/view/RankCard.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/Screen.h"

namespace {

// A leaderboard. It also fills `myRow` with the rank of the signed-in player.
class LeaderboardList : public LeaderboardTable {
public:
    LeaderboardList(Object& object, bool isLevel, bool isCity, Rect& myRow);
    // loads the list when it is shown for the first time
    void Start() override { pager.Restart(); }

private:
    Task<Pager::PageResult> Load(int page);
    RankEntry MakeRankEntry(const pantheonData& player, int rank) const;
    void UpdateMe(const pantheonsData& leaderboard);
    std::string FormatLevelOrScore(int value) const;

    const bool isLevel;  // true: ranks players by level; false: by equipment
    const bool isCity;   // true: only ranks players from the signed-in player's province
    // Lies outside this list. It must have a child "holder" with a RankCard, which UpdateMe looks
    // up.
    Rect& myRow;
    Pager& pager;
    // All players loaded so far. Row i of `tableData` is made from player i, so the two must keep
    // the same order.
    std::vector<pantheonData> players;
};

LeaderboardList::LeaderboardList(Object& object, bool isLevel, bool isCity, Rect& myRow)
    : LeaderboardTable(object),
      isLevel(isLevel),
      isCity(isCity),
      myRow(myRow),
      pager(object.Add<Pager>(app.Get<UiKit>().Dp(3 * rowHeight),
                              [this](int page) { return Load(page); })) {
    // The list is as high as the screen's holder, and the own row covers its lowest 12 units. This
    // padding lets the last players scroll clear of it. The horizontal padding of the base class
    // stays.
    padding.y = app.Get<UiKit>().Dp(12);
}

Task<Pager::PageResult> LeaderboardList::Load(int page) {
    // Pages count from 0, so at most 26 are loaded.
    constexpr int lastPage = 25;
    auto& api = app.Get<Api>();
    const auto leaderboard =
        co_await (isLevel ? api.Rank(page, isCity) : api.RankEquip(page, isCity));
    // Leaves before anything is changed, so a failed page adds no players or rows.
    if (!leaderboard) co_return Pager::PageResult::Failed;
    if (page == 0) UpdateMe(leaderboard.data);
    const auto& newPlayers = leaderboard.data.pantheon;
    players.insert(players.end(), newPlayers.begin(), newPlayers.end());
    // Ranks are computed over all players, not just the new page, because a player's rank depends
    // on those before them on earlier pages.
    const std::vector<int> ranks = ComputeRanks(players, !isLevel);
    // Starts at the first player without a row: with 40 rows and 20 new players, it adds rows 40
    // to 59. Existing rows are kept, with any hearts that have changed since.
    for (std::size_t i = tableData.size(); i < players.size(); ++i)
        tableData.push_back(MakeRankEntry(players[i], ranks[i]));
    UpdateContents();
    // A page that is not full has no successor, so the pager stops there even before the last
    // allowed page.
    co_return newPlayers.size() < leaderboardPageSize || page >= lastPage ? Pager::PageResult::Last
                                                                          : Pager::PageResult::More;
}

// The meaning of `value` depends on the list: medals, from which the level is computed, or an
// equipment score, which is shown as it is.
std::string LeaderboardList::FormatLevelOrScore(int value) const {
    if (!isLevel) return AttributeIcon(TextIcon::EquipmentScoreGold) + std::to_string(value);
    return std::to_string(GetLevel(app.Get<Tables>(), value).level) + " 级";
}

RankEntry LeaderboardList::MakeRankEntry(const pantheonData& player, int rank) const {
    RankEntry entry{.userId = player.user,
                    .rank = rank,
                    .image = player.image,
                    .name = player.name,
                    .valueText = FormatLevelOrScore(isLevel ? player.medal : player.score),
                    .hasSeasonCard = app.Get<WallClock>().Now() < player.card,
                    .subtitle = player.me};
    // The own entry keeps `isLiked` without a value, so it has no heart and players cannot like
    // themselves.
    if (player.user != app.Get<Data>().MyUserId()) entry.isLiked = player.liked == 1;
    return entry;
}

// Shows the rank of the signed-in player, and the level or equipment score that led to it.
// Leaderboards are updated only once a day, so the player may have another level or score by now.
// Players without a rank see their current level or score.
void LeaderboardList::UpdateMe(const pantheonsData& leaderboard) {
    const Data& data = app.Get<Data>();
    const auto& profile = data.me->profile;
    const int currentValue = isLevel ? data.me->medal.Get()
                                     : GetEquippedLooksScore(app.Get<Tables>(), data.me->equipLook);
    const int value = leaderboard.me > 0 ? leaderboard.myValue : currentValue;
    // The row is hidden until the first page arrives, and stays hidden if that page fails to load.
    myRow.SetVisible(true);
    // Leaves out `isLiked`, so the own row has no heart. The percentile needs a rank and at least
    // two ranked players; otherwise the empty subtitle makes the card centre the name.
    myRow.object.Child("holder")->Find<RankCard>()->Show(
        {.userId = data.MyUserId(),
         .rank = leaderboard.me,
         .image = profile.images.empty() ? "" : profile.images[0],
         .name = profile.name,
         .valueText = FormatLevelOrScore(value),
         .hasSeasonCard = data.me->HasSeasonCard(app.Get<WallClock>().Now()),
         .subtitle = leaderboard.me > 0 && leaderboard.totalUsers > 1
                         ? FormatPercentile(leaderboard.me, leaderboard.totalUsers)
                         : ""});
}

class RankScreen : public Screen {
public:
    RankScreen(Object& object, bool isLevel);
    void Start() override;

private:
    Rect& AddLeaderboard(const char* name, bool isCity);

    const bool isLevel;
};

RankScreen::RankScreen(Object& object, bool isLevel) : Screen(object), isLevel(isLevel) {
    const std::string title = isLevel ? "等级榜" : "装备榜";
    const int city = app.Get<Data>().me->profile.city;
    titleContent = title;
    // Without a city there are no tabs, and Start then adds the world list only. The order of the
    // titles must match the tab indexes in Start: 0 is the province, 1 the world.
    if (city != 0) {
        titleType = TitleType::TABBAR;
        tabTitles = {InfoDataCity1(app.Get<Tables>(), city) + title, "世界" + title};
    }
    showMore = true;
    moreContent = "info56";
}

Rect& RankScreen::AddLeaderboard(const char* name, bool isCity) {
    const float width = ui.screenWidthPad(), height = holder.size.y, bar = ui.Dp(12);
    Rect& container = holder.AddChild(name).setTransform(width, height, 0, 0);
    Rect& list = container.AddChild("RankTVC").setTransform(width, height, 0, 0);
    // Added after the list so that it lies on top of it. The card inside is 10 units high and
    // starts at 1, which leaves a margin of 1 unit above and below.
    Rect& myRow = container.AddChild("holderMe").setTransform(width, bar, 0, height - bar);
    // Stretches the white background and the line over the side margins, so that no list rows show
    // through beside the own row.
    const Box wholeWidth{{-ui.xPad(), 0}, {ui.xPad(), 0}};
    myRow.Add<Image>("", UiKit::white).outwardMargin = wholeWidth;
    Rect& line = myRow.AddChild("line").setTransform(width, ui.lineHeight, 0, 0);
    line.Add<Image>("", UiKit::blackLight).outwardMargin = wholeWidth;
    myRow.AddChild("holder").Place(43, 10, 2, 1).Add<RankCard>();
    myRow.SetVisible(false);
    // Comes last, because the list takes a reference to the own row and fills the card in it.
    list.Add<LeaderboardList>(isLevel, isCity, myRow);
    return container;
}

void RankScreen::Start() {
    Screen::Start();
    onMore.Listen(*this, [this] { ShowAlert(app, "每天凌晨 6 点结算"); });
    // A null pointer stands for a screen without tabs.
    Rect* province =
        titleType == TitleType::TABBAR ? &AddLeaderboard("scrollRectCity", true) : nullptr;
    Rect& world = AddLeaderboard("scrollRectWorld", false);
    if (!province) return;
    // Switching tabs only changes visibility, so each list keeps the pages it has loaded.
    // `province` is captured by value because the pointer is a local variable, while `world`
    // refers to a rectangle that outlives this call.
    TabBarSelectIndexRx.Watch(*this, [province, &world](int tab) {
        province->SetVisible(tab == 0);
        world.SetVisible(tab == 1);
    });
}

}  // namespace

void OpenLeaderboard(App& app, bool isLevel) { Open<RankScreen>(app, "VCRank", isLevel).Show(); }
