#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/ranks/PvpTreasures.h"
#include "game/ui/view/UiKit.h"

// All families of treasures that bosses can carry, each tier with a box to tick.
class PvpTreasuresList : public TableView<std::vector<TreasureMeta>> {
public:
    PvpTreasuresList(Object& object, PvpTreasures& treasures);

    PvpTreasures& treasures;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(13.75f); }
};

class Alert;
Alert& ShowTreasure(App& app, const TreasureMeta& treasure);  // what it does

// The same with a button to take it along or leave it.
void ShowTreasureDetail(App& app, PvpTreasures& treasures, const TreasureMeta& treasure);
