#pragma once
#include <cstdint>

#include "engine/nav/NavAgent.h"
#include "game/combat/Anim.h"
#include "game/combat/Attribute.h"

// Who takes a fighter's control away. It is back when none is left.
enum class ControlLoss { Transfer, Result, Death, Stone, Emote, Story };

// Whoever fights: players, enemies and the player boss. What they are is told by their object's
// tag, "Player" or "Enemy". The object has its Transform already, and its Animator if it moves.
class Character : public Component {
public:
    explicit Character(Object& object);

    bool IsPlayer() const { return object.tag == "Player"; }
    float BodyRadius() const;  // within which hits land
    bool InLoseControlState() const { return controlLosses != 0; }
    void LoseControl(ControlLoss why, bool isLost);

    Transform& transform;
    NavAgent& agent;
    Attribute attribute;
    Anim anim;

    std::uint64_t netId = 0;        // tells it to all peers; 0 before it is spawned
    std::uint64_t targetNetId = 0;  // whom it is after; 0 for nobody
    WeaponType weaponType = WeaponType::SWORD;
    bool isDead = false;

private:
    void ApplyAttribute();

    unsigned controlLosses = 0;  // a bit for each
};
