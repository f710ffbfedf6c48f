#pragma once
#include "game/ui/view/UiKit.h"

struct StructUser;
struct TreasureMeta;

// Fills the profile card about the boss that copies this player. It shows the treasures that the
// boss carries. On the player's own profile, a row also leads to the battles that the boss has
// fought.
class ProfileEarthPvpHolder : public Component {
public:
    ProfileEarthPvpHolder(Object& object, std::shared_ptr<StructUser> user, bool isOwnProfile);

private:
    void AddFightRecords();
    void ShowTreasures(std::vector<TreasureMeta> treasures);

    const UiKit& ui;
    const std::shared_ptr<StructUser> user;
    Rect& treasuresHolder;
};
