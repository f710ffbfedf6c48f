#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/GuildWar.h"
#include "game/ranks/view/SeasonParts.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/UiKit.h"

// Fills a row in the ranking of the guild war. A tap opens the guild.
void ShowGuildRow(SeasonLeaderboardCard& card, const Guild4Pk& guild);

// The ranking of all guilds, or of those close to the player's own. Loads page by page.
class GuildWarRankList : public TableView<Guild4Pk> {
public:
    GuildWarRankList(Object& object, std::vector<Guild4Pk> firstGuilds);
    void Start() override;

    static constexpr float rowHeight = 7.5f;  // layout units

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }

    Task<Pager::PageResult> LoadPage();

    const int lastRank;  // the list ends at this rank
    Pager& pager;
};
