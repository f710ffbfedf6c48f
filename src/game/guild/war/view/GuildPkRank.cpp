#include "game/guild/war/view/GuildPkRank.h"

#include "game/account/Api.h"
#include "game/account/requests/RankedRequests.h"
#include "game/data/RichText.h"
#include "game/guild/war/view/ShowGuild.h"
#include "game/kit/view/NetImage.h"
#include "game/kit/view/OneClick.h"
#include "game/kit/view/PlaySFX.h"
#include "game/kit/view/PlayerName.h"
#include "game/ranks/view/RankCard.h"

GuildPkRankCard::GuildPkRankCard(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      place(RectOf(object).AddChild("rankHolder").Place(4, 4, 1.5f, 1.25f).Add<PlaceBadge>()),
      icon(RectOf(object).AddChild("userIcon").Place(5, 5, 6.5f, 0.75f).Add<Image>()),
      name(RectOf(object).AddChild("userName").Place(18, 3, 12.75f, 1.75f).Add<Label>()),
      score(RectOf(object).AddChild("userScore").Place(10, 3, 31, 1.75f).Add<Label>()) {
    Rect& rect = RectOf(object);
    ui.Card(rect);
    icon.radius = ui.Dp(1);
    name.style = ui.Font(15, UiKit::title, Align::Left, true);
    score.style = ui.Font(13, UiKit::black, Align::Right);
    OneClickRx(rect, [this] {
        PlaySFX(app, "tap");
        ShowGuild(app, guild);
    });
}

void GuildPkRankCard::Show(const Guild4Pk& shown) {
    guild = shown.guild;
    place.Show(shown.rank);
    LoadUrlAndInto(icon, shown.image, ImageType::s256Square);
    ShowPlayerName(name, shown.name, shown.cardValid);
    score.text = AttributeIcon(19) + " " + std::to_string(shown.score);
}

// --- the list

namespace {

class GuildPkRankRow : public TableViewCell<Guild4Pk> {
public:
    explicit GuildPkRankRow(Object& object)
        : TableViewCell(object),
          card(rect.AddChild("holder").Place(43, 6.5f, 2, 0).Add<GuildPkRankCard>()) {}
    void UpdateContent(const Guild4Pk& guild) override { card.Show(guild); }

private:
    GuildPkRankCard& card;
};

}  // namespace

GuildPkRankList::GuildPkRankList(Object& object, std::vector<Guild4Pk> first)
    : TableView(object),
      pager(object.Add<Pager>(app.Get<UiKit>().Dp(3 * rowHeight), [this](int) { return Load(); })) {
    padding = glm::vec2(app.Get<UiKit>().Dp(1));
    tableData = std::move(first);
}

void GuildPkRankList::Start() {
    UpdateContents();
    pager.Restart();
}

Task<Pager::Page> GuildPkRankList::Load() {
    constexpr std::size_t pageSize = 10;
    const int last = tableData.empty() ? 0 : tableData.back().rank;
    Task<Outcome<Guilds4PkResponse>> asking = app.Get<Api>().Guilds4PkListGetAsync(last);
    const Outcome<Guilds4PkResponse> page = co_await asking;
    if (!page) co_return Pager::Page::Failed;
    const std::vector<Guild4Pk>& more = page.data.rankInfos;
    tableData.insert(tableData.end(), more.begin(), more.end());
    UpdateContents();
    co_return more.size() < pageSize ? Pager::Page::Last : Pager::Page::More;
}

GuildPkRankList::Cell& GuildPkRankList::MakeCell(Object& object) {
    return object.Add<GuildPkRankRow>();
}
