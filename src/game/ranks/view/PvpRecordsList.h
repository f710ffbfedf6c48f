#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/HeldRecords.h"
#include "game/data/ItemScheme.h"
#include "game/ui/view/UiKit.h"

// Fights against the player's recorded boss: when, with whom, how they ended and what they brought.
class PvpRecordsList : public TableView<PvpRecord> {
public:
    explicit PvpRecordsList(Object& object);

    std::function<void(int userId, ItemSchemeType fought)> OnUserTap;
    std::function<void(const PvpRecord&)> OnRevenge;  // without it, none is offered

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;
};
