#pragma once
#include "game/ui/view/Badge.h"

// Updates the badge on the profile tab. It counts new achievements and new fights of other players
// against the boss that copies this player. Also shows a banner when the player earns an
// achievement.
class ProfileBadgeUpdater : public Component {
public:
    ProfileBadgeUpdater(Object& object, Badge& badge);
    void Start() override;

private:
    void UpdateBadge();
    Task<> NewAchievement(int id);  // announces an achievement that the player has earned

    Badge& badge;
};
