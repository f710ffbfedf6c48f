#pragma once
#include "engine/core/Task.h"
#include "game/battle/fighters/view/DeathLook.h"

class Character;
class RoomView;

// How a boss falls: all hold their breath, then light breaks out of it and the ground shakes while
// it dissolves, for as long as the rules leave it there. After the last one the hall answers.
class BossDeathView final : public Component {
public:
    BossDeathView(Object& boss, DeathView& look);
    void Start() override;

private:
    Task<> Show();
    void SetGlow(glm::vec3 colour, float strength);

    Character& boss;
    DeathView& deathView;
    RoomView* const finalBossRoom;  // if this was the last one
    const float size;
};
