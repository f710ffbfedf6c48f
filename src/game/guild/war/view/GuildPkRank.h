#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/GuildWar.h"
#include "game/ranks/view/SeasonPieces.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/UiKit.h"

// A guild's row in the ranking of the war. A tap opens the guild.
void ShowGuildRow(ScoreCard& card, const Guild4Pk& guild);

// The ranking, page by page: of all guilds, or of those around the player's own.
class GuildPkRankList : public TableView<Guild4Pk> {
public:
    GuildPkRankList(Object& object, std::vector<Guild4Pk> first);
    void Start() override;  // once it is first seen

    static constexpr float rowHeight = 7.5f;  // units

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }

    Task<Pager::PageResult> Load();

    const int lastRank;
    Pager& pager;
};
