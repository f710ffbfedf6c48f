#pragma once
#include "game/battle/fighters/Player.h"

class Figure;

// The masks that circle a player: blue bites, violet rests.
class MasksView final : public Component {
public:
    MasksView(Object& object, Player& player);
    void LateUpdate() override;

private:
    const Ref<Player> player;
    std::vector<Figure*> masks;
    float size = 0;
};
