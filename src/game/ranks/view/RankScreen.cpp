#include "engine/core/WallClock.h"
#include "game/account/Api.h"
#include "game/data/LookScore.h"
#include "game/data/PlayerLevel.h"
#include "game/data/RichText.h"
#include "game/data/UserData.h"
#include "game/ranks/Leaderboard.h"
#include "game/ranks/view/Pages.h"
#include "game/ranks/view/RankCard.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/Screen.h"

namespace {

// A leaderboard. It also fills `myRow` with the rank of the signed-in player.
class RankList : public RankTable {
public:
    RankList(Object& object, bool isLevel, bool isCity, Rect& mine);
    // loads the list when it is shown for the first time
    void Start() override { pager.Restart(); }

private:
    Task<Pager::PageResult> Load(int page);
    RankEntry EntryOf(const pantheonData& player, int place) const;
    void UpdateMe(const pantheonsData& board);
    std::string NoteOf(int value) const;

    const bool isLevel, isCity;
    Rect& mine;
    Pager& pager;
    std::vector<pantheonData> players;
};

RankList::RankList(Object& object, bool isLevel, bool isCity, Rect& mine)
    : RankTable(object),
      isLevel(isLevel),
      isCity(isCity),
      mine(mine),
      pager(object.Add<Pager>(app.Get<UiKit>().Dp(3 * rowHeight),
                              [this](int page) { return Load(page); })) {
    padding.y = app.Get<UiKit>().Dp(12);
}

Task<Pager::PageResult> RankList::Load(int page) {
    constexpr int lastPage = 25;
    auto& api = app.Get<Api>();
    const auto board = co_await (isLevel ? api.Rank(page, isCity) : api.RankEquip(page, isCity));
    if (!board) co_return Pager::PageResult::Failed;
    if (page == 0) UpdateMe(board.data);
    const auto& more = board.data.pantheon;
    players.insert(players.end(), more.begin(), more.end());
    const std::vector<int> places = ComputeRanks(players, !isLevel);
    for (std::size_t i = tableData.size(); i < players.size(); ++i)
        tableData.push_back(EntryOf(players[i], places[i]));
    UpdateContents();
    co_return more.size() < leaderboardPageSize || page >= lastPage ? Pager::PageResult::Last
                                                                    : Pager::PageResult::More;
}

// Returns the text for the value by which the leaderboard is sorted: the level or the equipment
// score.
std::string RankList::NoteOf(int value) const {
    if (!isLevel) return AttributeIcon(29) + std::to_string(value);
    return std::to_string(GetLevel(app.Get<Tables>(), value).level) + " 级";
}

RankEntry RankList::EntryOf(const pantheonData& player, int place) const {
    RankEntry entry{.userId = player.user,
                    .rank = place,
                    .image = player.image,
                    .name = player.name,
                    .note = NoteOf(isLevel ? player.medal : player.score),
                    .hasSeasonCard = app.Get<WallClock>().Now() < player.card,
                    .text = player.me};
    if (player.user != app.Get<Data>().me->userId) entry.isLiked = player.liked == 1;
    return entry;
}

// Shows the rank of the signed-in player. Leaderboards are updated once a day, so the value next to
// the rank is from that time. Players without a rank see their current value.
void RankList::UpdateMe(const pantheonsData& board) {
    const Data& data = app.Get<Data>();
    const auto& profile = data.me->profile;
    const int now = isLevel ? data.me->medal.Get()
                            : GetEquippedLooksScore(app.Get<Tables>(), data.me->equipLook);
    const int value = board.me > 0 ? board.myValue : now;
    mine.Show(true);
    mine.object.Child("holder")->Find<RankCard>()->Show(
        {.userId = data.me->userId,
         .rank = board.me,
         .image = profile.images.empty() ? "" : profile.images[0],
         .name = profile.name,
         .note = NoteOf(value),
         .hasSeasonCard = data.me->HasSeasonCard(app.Get<WallClock>().Now()),
         .text = board.me > 0 ? FormatPercentile(board.me, board.totalUsers) : ""});
}

// --- the screen

class RankScreen : public Screen {
public:
    RankScreen(Object& object, bool isLevel);
    void Start() override;

private:
    Rect& AddBoard(const char* name, bool isCity);

    const bool isLevel;
};

RankScreen::RankScreen(Object& object, bool isLevel) : Screen(object), isLevel(isLevel) {
    const std::string board = isLevel ? "等级榜" : "装备榜";
    const int city = app.Get<Data>().me->profile.city;
    titleContent = board;
    if (city != 0) {
        titleType = TitleType::TABBAR;
        tabTitles = {InfoDataCity1(app.Get<Tables>(), city) + board, "世界" + board};
    }
    showMore = true;
    moreContent = "info56";
}

Rect& RankScreen::AddBoard(const char* name, bool isCity) {
    const float width = ui.screenWidthPad(), height = holder.size.y, bar = ui.Dp(12);
    Rect& board = holder.AddChild(name).setTransform(width, height, 0, 0);
    Rect& list = board.AddChild("RankTVC").setTransform(width, height, 0, 0);
    Rect& mine = board.AddChild("holderMe").setTransform(width, bar, 0, height - bar);
    const Box wholeWidth{{-ui.xPad(), 0}, {ui.xPad(), 0}};
    mine.Add<Image>("", UiKit::white).outset = wholeWidth;
    Rect& line = mine.AddChild("line").setTransform(width, ui.lineHeight, 0, 0);
    line.Add<Image>("", UiKit::blackLight).outset = wholeWidth;
    mine.AddChild("holder").Place(43, 10, 2, 1).Add<RankCard>();
    mine.Show(false);
    list.Add<RankList>(isLevel, isCity, mine);
    return board;
}

void RankScreen::Start() {
    Screen::Start();
    onMore.Listen(*this, [this] { ShowAlert(app, "每天凌晨 6 点结算"); });
    Rect* province = titleType == TitleType::TABBAR ? &AddBoard("scrollRectCity", true) : nullptr;
    Rect& world = AddBoard("scrollRectWorld", false);
    if (!province) return;
    TabBarSelectIndexRx.Watch(*this, [province, &world](int tab) {
        province->Show(tab == 0);
        world.Show(tab == 1);
    });
}

}  // namespace

void OpenLeaderboard(App& app, bool isLevel) { Open<RankScreen>(app, "VCRank", isLevel).Show(); }
