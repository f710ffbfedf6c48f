#pragma once
#include "engine/core/Task.h"
#include "game/battle/fighters/view/DeathView.h"

class Character;
class RoomView;

// Shows the death of a boss: it shines and stops for a moment, then the ground shakes and the boss
// dissolves. After the last boss of the battle, the lighting of the room changes, too.
class BossDeathView final : public Component {
public:
    BossDeathView(Object& boss, DeathView& deathView);
    void Start() override;

private:
    Task<> Show();
    void SetGlow(glm::vec3 colour, float strength);

    Character& boss;
    DeathView& deathView;
    RoomView* const finalBossRoom;  // null unless `boss` is the last boss of the battle
    const float deathEffectScale;
};
