#pragma once
#include <cstdint>

#include "engine/core/Transform.h"
#include "game/combat/Attribute.h"

// Whoever fights: players, enemies and the player boss. What they are is told by their object's
// tag, "Player" or "Enemy". The object has its Transform already.
class Character : public Component {
public:
    explicit Character(Object& object);

    bool IsPlayer() const { return object.tag == "Player"; }
    float BodyRadius() const;  // within which hits land

    Transform& transform;
    Attribute attribute;

    std::uint64_t netId = 0;        // tells it to all peers; 0 before it is spawned
    std::uint64_t targetNetId = 0;  // whom it is after; 0 for nobody
    bool isDead = false;
};
