#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/ui/view/Dialog.h"

struct TreasureMeta;

class OwnedTreasureList final : public TableView<const TreasureMeta*> {
public:
    using TableView::TableView;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(11); }
};

// A dialog with a list of treasures: those that the player has found in this run, or those of one
// family.
class TreasureMe final : public Dialog {
public:
    TreasureMe(Object& object, std::string dialogTitle, const std::vector<std::int32_t>& ids);
    void Start() override;

private:
    const std::string dialogTitle;
    const float height;  // layout units; longer lists scroll
    OwnedTreasureList& tvc;
};
