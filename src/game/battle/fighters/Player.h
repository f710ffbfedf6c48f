#pragma once
#include "game/battle/fighters/Character.h"
#include "game/battle/run/SlotType.h"
#include "game/data/StructUser.h"

// What a player does, as its peers tell each other.
ENUM(PlayerActionTypeClient, MOVE, STOPMOVE, ATTACK, ATTACKCOMPLETE)

// The fighter of a user. The owner's client moves it; all other peers follow.
class Player final : public Character {
public:
    explicit Player(Object& object);

    // These two are known before it spawns.
    SlotType slot{};
    std::shared_ptr<const StructUser> userData;
    void InitAttribute() override;

    // On the owner's client, each frame: where the stick points, in x and z; zero at rest.
    void SkillMoveOrAttack(glm::vec3 stick);

    // Picks the target of its next attack, and notes the nearest enemy, whom the screen points at.
    std::uint64_t FoundEnemy();
    std::uint64_t enemyNearest = 0;

    // What the owner's client has it do; the network tells the others.
    Property<PlayerActionTypeClient> typeClient{PlayerActionTypeClient::STOPMOVE};

private:
    void TakeFeatures();
    void FinalAction(PlayerActionTypeClient action);
};
