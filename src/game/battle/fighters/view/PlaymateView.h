#pragma once
#include "engine/core/Transform.h"

class Player;

// Animates the corgi or the cloud cat of a room while a player plays with it. This component is on
// a temporary child object of the animal. At the end it destroys that child, but not the animal.
class PlaymateView final : public Component {
public:
    PlaymateView(Object& object, Object& animal, const Player& player);

private:
    void PlayCorgi();
    void PlayCatCloud();
    void LowerAndTurnAnimal(float yaw, float distance);
    void ShowHeartAboveAnimal(const char* sound);

    Object& animal;
    Transform& transform;
    const float idleYaw;      // degrees; direction of the animal while no player plays with it
    const float yawToPlayer;  // degrees
};
