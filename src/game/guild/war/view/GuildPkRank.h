#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/GuildWar.h"
#include "game/kit/view/Pager.h"
#include "game/kit/view/UiKit.h"

class PlaceBadge;

// A guild's row in the ranking of the war, on the whole of its rectangle of 43 units' width. A tap
// opens the guild.
class GuildPkRankCard : public Component {
public:
    explicit GuildPkRankCard(Object& object);
    void Show(const Guild4Pk& shown);

private:
    const UiKit& ui;
    PlaceBadge& place;
    Image& icon;
    Label &name, &score;
    std::int32_t guild = 0;
};

// The ranking, page by page: of all guilds, or of those around the player's own.
class GuildPkRankList : public TableView<Guild4Pk> {
public:
    GuildPkRankList(Object& object, std::vector<Guild4Pk> first);
    void Start() override;  // once it is first seen

    static constexpr float rowHeight = 7.5f;  // units

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }

    Task<Pager::Page> Load();

    Pager& pager;
};
