#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/HeldRecords.h"
#include "game/kit/view/UiKit.h"

// Fights against the player's recorded boss: when, with whom, how they ended and what they brought.
class PvpRecordsList : public TableView<PvpRecord> {
public:
    explicit PvpRecordsList(Object& object);

    // A like given in one row shows in all rows of that player.
    void Like(int userId, RelationshipType relationship);
    Event<int, RelationshipType> liked;

    std::function<void(int userId)> OnUserTap;
    std::function<void(const PvpRecord&)> OnRevenge;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;
};
