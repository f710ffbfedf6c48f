#pragma once
#include "game/ui/view/Badge.h"

// What players have not seen on their own page: achievements, and fights with their boss. The badge
// of the page counts them, and each new achievement is shown as soon as the player has eyes for it.
class ProfileBadgeUpdater : public Component {
public:
    ProfileBadgeUpdater(Object& object, Badge& badge);
    void Start() override;

private:
    void UpdateBadge();
    Task<> NewAchievement(int id);

    Badge& badge;
};
