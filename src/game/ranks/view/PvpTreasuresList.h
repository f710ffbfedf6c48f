#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/ranks/PvpTreasures.h"
#include "game/ui/view/UiKit.h"

// A list of all treasures that players can select for the boss that copies them. Each tier of a
// treasure has a checkbox.
class PvpTreasuresList : public TableView<std::vector<TreasureMeta>> {
public:
    PvpTreasuresList(Object& object, PvpTreasures& treasures);

    PvpTreasures& treasures;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(13.75f); }
};

class Alert;
Alert& ShowTreasure(App& app, const TreasureMeta& treasure);

// Like ShowTreasure, but the button of the alert selects or unselects the treasure. If the next
// lower tier is not selected, the alert says that this tier cannot be selected yet.
void ShowTreasureDetail(App& app, PvpTreasures& treasures, const TreasureMeta& treasure);
