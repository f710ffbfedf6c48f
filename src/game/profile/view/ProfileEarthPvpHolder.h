#pragma once
#include "game/data/StructUser.h"
#include "game/ui/view/UiKit.h"

// Fills the card about a player's boss: shows the treasures that it carries and, on the player's
// own profile, also the battles that it has fought.
class ProfileEarthPvpHolder : public Component {
public:
    ProfileEarthPvpHolder(Object& object, std::shared_ptr<StructUser> user, bool isMine);

private:
    void AddRecords();
    void ShowTreasures(std::vector<TreasureMeta> treasures);

    const UiKit& ui;
    const std::shared_ptr<StructUser> user;
    Rect& treasuresHolder;
};
