#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/ItemScheme.h"
#include "game/data/PvpRecord.h"
#include "game/ui/view/UiKit.h"

// A list of fights of other players against the boss that copies this player.
class PvpRecordsList : public TableView<PvpRecord> {
public:
    explicit PvpRecordsList(Object& object);

    std::function<void(int userId, ItemSchemeType loadout)> OnUserTap;
    std::function<void(const PvpRecord&)> OnRevenge;  // if it is empty, no rematches are offered

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;
};
