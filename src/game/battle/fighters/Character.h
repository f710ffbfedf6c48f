#pragma once
#include <cstdint>

#include "engine/nav/NavAgent.h"
#include "game/battle/fighters/Anim.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/MountType.h"

// Who takes a fighter's control away. It is back when none is left.
enum class ControlLoss { Transfer, Result, Death, Stone, Emote, Story };

// Whoever fights: players, enemies and the player boss. What they are is told by their object's
// tag, "Player" or "Enemy". The object has its Transform already, and its Animator, whose machine
// tells how large it is.
class Character : public Component {
public:
    explicit Character(Object& object);
    void Update() override;

    // Makes it as strong as it is before anything else counts: on every peer, as it spawns.
    virtual void InitAttribute() {}

    bool IsPlayer() const { return object.tag == "Player"; }
    float BodyRadius() const;  // within which hits land

    // Turns it to face a point, within some seconds.
    void LookAt(glm::vec3 point, double seconds);
    void Walk(bool isWalking) { anim.Walk(isWalking); }

    bool InLoseControlState() const { return controlLosses != 0; }
    void LoseControl(ControlLoss why, bool isLost);
    // Loses control and stands still as it is, in the middle of a blow too.
    void Freeze(ControlLoss why, bool isFrozen);

    Transform& transform;
    NavAgent& agent;
    Attribute attribute;
    Anim anim;
    Property<MountType> mount;

    std::uint64_t netId = 0;        // tells it to all peers; 0 before it is spawned
    std::uint64_t targetNetId = 0;  // whom it is after; 0 for nobody
    WeaponType weaponType = WeaponType::SWORD;
    bool isDead = false;

private:
    void ApplyAttribute();

    unsigned controlLosses = 0, freezes = 0;  // a bit for each
    float yawGoal = 0;
    double turnEnds = 0;
};
