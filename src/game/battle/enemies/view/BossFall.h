#pragma once
#include "engine/core/Task.h"
#include "game/battle/fighters/view/DeathLook.h"

class Character;
class RoomView;

// How a boss falls: all hold their breath, then light breaks out of it and the ground shakes while
// it dissolves, for as long as the rules leave it there. After the last one the hall answers.
class BossFall final : public Component {
public:
    BossFall(Object& boss, DeathLook& look);
    void Start() override;

private:
    Task<> Show();
    void Shine(glm::vec3 colour, float strength);

    Character& boss;
    DeathLook& look;
    RoomView* const hall;  // if this was the last one
    const float size;
};
