#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/Suits.h"
#include "game/ui/view/UiKit.h"

// A list of the legendary suits. The player can wish for one of them.
class LegendWishList : public TableView<const Suit*> {
public:
    explicit LegendWishList(Object& object);

    Property<int> SelectedSuitIdRx;  // 0: no suit is selected
    void ToggleWishedSuit(int suitId) {
        SelectedSuitIdRx.Set(SelectedSuitIdRx.Get() == suitId ? 0 : suitId);
    }

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(11); }
};
