#pragma once
#include "engine/anim/Animator.h"
#include "game/battle/fighters/Summon.h"

enum class ProjectileId : std::int32_t;
class Character;
class Treasures;

ENUM(PetType, CLOUD, DRAGON, DEATH, BANANA, MOON, ZERO, SICKLE, UNICORN, LINNEA)

struct PetTypeData;

// A small creature that flies at a fixed position beside its owner. It is simulated on all peers,
// but its damage is applied only once.
class Pet final : public Component {
public:
    // The object must already have its Transform and Animator. `index` is the pet's number among
    // the owner's pets, which determines its position.
    Pet(Object& object, Character& owner, PetType type, std::size_t index);
    void LateUpdate() override;

    void Attack(NetId target);  // `target` is 0 for attacks around the pet

    const PetType type;
    const PetTypeData& petTypeData;
    double nextAttackAt = 0;  // on the server: time of the next attack

private:
    void OnClipEvent(const ClipEvent& event);
    void Shoot(ProjectileId id);
    void StartAreaAttack();
    void UpdateYaw();

    const WeakRef<Character> owner;
    const glm::vec3 positionDelta;  // offset from the owner; it does not rotate with the owner
    Transform& transform;
    WeakRef<Character> target;
    WeakRef<Summon> beam;
    double attackStartedAt = -100, attackEndsAt = 0;
    float attackYaw = 0;  // yaw towards the target when the attack started
    int createdCloudCount = 0;
};

// The pets of a player or of the player boss. They come from equipment, suits and treasures, and
// have the same order on all peers.
class Pets final : public NetComponent {
public:
    Pets(Object& object, Character& owner);
    void OnSpawn() override;
    void OnDespawn() override;
    void Update() override;

    void Add(PetType type);
    std::vector<WeakRef<Pet>> listPets;
    Event<Pet&> petAdded;

private:
    void AddMissingPets();
    void Attack(std::size_t index, Character* target);
    void ShowAttack(std::int32_t index, NetId target);
    void CastMoonPetHealing();

    ClientRpc<std::int32_t, NetId> AttackClientRpc{*this, &Pets::ShowAttack};

    NetId FindTarget(const Pet& pet) const;

    Character& owner;
    Treasures& treasures;
    std::vector<PetType> equipmentPets;
};
