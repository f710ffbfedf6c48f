#include "game/guild/war/view/GuildPkRank.h"

#include <limits>

#include "game/account/Api.h"
#include "game/account/requests/RankedRequests.h"
#include "game/guild/view/GuildDetailScreen.h"

void ShowGuildRow(ScoreCard& card, const Guild4Pk& guild) {
    card.Show({guild.rank, guild.image, guild.name, guild.cardValid, guild.score});
    card.OnTap = [&app = card.app, id = guild.guild] { ShowGuild(app, id); };
}

// --- the list

namespace {

class GuildPkRankRow : public TableViewCell<Guild4Pk> {
public:
    explicit GuildPkRankRow(Object& object)
        : TableViewCell(object),
          card(rect.AddChild("holder").Place(43, 6.5f, 2, 0).Add<ScoreCard>()) {}
    void UpdateContent(const Guild4Pk& guild) override { ShowGuildRow(card, guild); }

private:
    ScoreCard& card;
};

}  // namespace

GuildPkRankList::GuildPkRankList(Object& object, std::vector<Guild4Pk> first)
    : TableView(object),
      lastPlace(first.empty() ? std::numeric_limits<int>::max()
                              : first.front().rank + guildsInGroup - 1),
      pager(object.Add<Pager>(app.Get<UiKit>().Dp(3 * rowHeight), [this](int) { return Load(); })) {
    padding = glm::vec2(app.Get<UiKit>().Dp(1));
    tableData = std::move(first);
}

void GuildPkRankList::Start() {
    UpdateContents();
    pager.Restart();
}

Task<Pager::Page> GuildPkRankList::Load() {
    const int last = tableData.empty() ? 0 : tableData.back().rank;
    if (last >= lastPlace) co_return Pager::Page::Last;
    const auto page = co_await app.Get<Api>().Ask<Guilds4PkListGetRequest>(last);
    if (!page) co_return Pager::Page::Failed;
    const std::vector<Guild4Pk>& more = page.data.rankInfos;
    tableData.insert(tableData.end(), more.begin(), more.end());
    UpdateContents();
    co_return more.size() < pageRows ? Pager::Page::Last : Pager::Page::More;
}

GuildPkRankList::Cell& GuildPkRankList::MakeCell(Object& object) {
    return object.Add<GuildPkRankRow>();
}
