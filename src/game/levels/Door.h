#pragma once
#include "engine/core/Transform.h"

class Character;

// The way out of a room. It opens for the players once nobody is left to fight.
class Door final : public Component {
public:
    explicit Door(Object& object);  // which has its Transform already
    void Update() override;

    bool Reaches(const Character& player) const;

    bool willTransfer = false;  // it is open

    Transform& transform;

private:
    float width;
    double quietSince;
};
