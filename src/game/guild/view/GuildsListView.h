#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/Guild.h"
#include "game/ui/view/Pager.h"
#include "game/ui/view/UiKit.h"

// The list of all guilds, with a button to apply to each. Loads itself page by page.
class GuildsListView : public TableView<Guild> {
public:
    explicit GuildsListView(Object& object);
    void Start() override { pager.Restart(); }

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(13); }
    Task<Pager::PageResult> LoadPage(int page);

    Pager& pager;
    Rect& emptyHint;
};
