#pragma once
#include "engine/core/Transform.h"

class Player;

// The corgi or the cloud cat of a room, while somebody plays with it. It lies on an object below
// that of the animal, and ends with the fun.
class PlaymateView final : public Component {
public:
    PlaymateView(Object& object, Object& animal, const Player& player);

private:
    void PlayCorgi();
    void PlayCatCloud();
    void LowerAndTurn(float yaw, float below);
    void Thank(const char* sound);

    Object& animal;
    Transform& transform;
    const float yaw;          // as it is by itself
    const float yawToPlayer;  // the player
};
