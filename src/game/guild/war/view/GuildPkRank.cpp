#include "game/guild/war/view/GuildPkRank.h"

#include <limits>

#include "game/account/Api.h"
#include "game/account/requests/GuildWarRequests.h"
#include "game/guild/view/GuildDetailScreen.h"

void ShowGuildRow(SeasonLeaderboardCard& card, const Guild4Pk& guild) {
    card.Show({guild.rank, guild.image, guild.name, guild.cardValid, guild.score});
    card.onClick = [&app = card.app, id = guild.guild] { ShowGuild(app, id); };
}

namespace {

class GuildWarRankRow : public TableViewCell<Guild4Pk> {
public:
    explicit GuildWarRankRow(Object& object)
        : TableViewCell(object),
          card(rect.AddChild("holder").Place(43, 6.5f, 2, 0).Add<SeasonLeaderboardCard>()) {}
    void UpdateContent(const Guild4Pk& guild) override { ShowGuildRow(card, guild); }

private:
    SeasonLeaderboardCard& card;
};

}  // namespace

GuildWarRankList::GuildWarRankList(Object& object, std::vector<Guild4Pk> firstGuilds)
    : TableView(object),
      lastRank(firstGuilds.empty() ? std::numeric_limits<int>::max()
                                   : firstGuilds.front().rank + guildsPerRankGroup - 1),
      pager(object.Add<Pager>(app.Get<UiKit>().Dp(3 * rowHeight),
                              [this](int) { return LoadPage(); })) {
    padding = glm::vec2(app.Get<UiKit>().Dp(1));
    tableData = std::move(firstGuilds);
}

void GuildWarRankList::Start() {
    UpdateContents();
    pager.Restart();
}

Task<Pager::PageResult> GuildWarRankList::LoadPage() {
    const int lastLoadedRank = tableData.empty() ? 0 : tableData.back().rank;
    if (lastLoadedRank >= lastRank) co_return Pager::PageResult::Last;
    const auto page = co_await app.Get<Api>().Call<Guilds4PkListGetRequest>(lastLoadedRank);
    if (!page) co_return Pager::PageResult::Failed;
    const std::vector<Guild4Pk>& newGuilds = page.data.rankInfos;
    tableData.insert(tableData.end(), newGuilds.begin(), newGuilds.end());
    UpdateContents();
    co_return newGuilds.size() < listPageSize ? Pager::PageResult::Last : Pager::PageResult::More;
}

GuildWarRankList::Cell& GuildWarRankList::MakeCell(Object& object) {
    return object.Add<GuildWarRankRow>();
}
