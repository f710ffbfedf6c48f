#pragma once
#include "game/kit/view/Badge.h"

// What players have not seen on their own page: achievements, and fights with their boss. The badge
// of the page counts them, and each new achievement is shown as soon as the player has eyes for it.
class ProfileNews : public Component {
public:
    ProfileNews(Object& object, Badge& badge);
    void Start() override;

private:
    void Count();
    Task<> NewAchievement(int id);

    Badge& badge;
};
