#pragma once
#include "engine/anim/Animator.h"
#include "game/battle/fighters/Summon.h"

enum class ProjectileId : std::int32_t;
class Character;
class Treasures;

ENUM(PetType, CLOUD, DRAGON, DEATH, BANANA, MOON, ZERO, SICKLE, UNICORN, LINNEA)

struct PetRow;

// A small companion of a fighter: it flies along at its own place of a ring, and attacks. All peers
// play it alike; what it does to others counts once.
class Pet final : public Component {
public:
    // Has its Transform and Animator already.
    Pet(Object& object, Character& owner, PetType type, std::size_t place);
    void LateUpdate() override;

    void Attack(NetId target);  // 0: around itself

    const PetType type;
    const PetRow& row;
    double attacksAt = 0;  // next; on the server

private:
    void OnClipEvent(const ClipEvent& event);
    void Shoot(ProjectileId id);
    void TelegraphAttack();
    void Turn();

    const WeakRef<Character> owner;
    const glm::vec3 positionDelta;  // from its owner, whatever way that looks
    Transform& transform;
    WeakRef<Character> target;
    WeakRef<Summon> beam;
    double attackedAt = -100, attackEndsAt = 0;
    float yawBefore = 0;  // as its attack begins
    int clouds = 0;       // that it has left
};

// The pets that the equipment, suit and treasures of a player bring, or of the player boss, in this
// order on all peers.
class Pets final : public NetComponent {
public:
    Pets(Object& object, Character& owner);
    void OnSpawn() override;
    void OnDespawn() override;
    void Update() override;

    void Add(PetType type);
    std::vector<WeakRef<Pet>> listPets;
    Event<Pet&> petAdded;  // for whoever shows them

private:
    void AddMissingPets();
    void Attack(std::size_t id, Character* target);
    void ShowAttack(std::int32_t id, NetId target);
    void Cast();

    ClientRpc<std::int32_t, NetId> AttackClientRpc{*this, &Pets::ShowAttack};

    NetId TargetOf(const Pet& pet) const;

    Character& owner;
    Treasures& treasures;
    std::vector<PetType> equipmentPets;  // that equipment and suit bring
};
