#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/run/SlotType.h"

class Attacks;
class Snowballer;
class Emote;
class Goods;
class Hannyas;
class Pets;
class Revival;
class ProjectileLauncher;
class Summons;
class Talk;
class ToyNet;
class TransferNet;
class Treasures;
struct BattleUserState;

// What a player does, as its peers tell each other.
ENUM(PlayerActionTypeClient, MOVE, STOPMOVE, ATTACK, ATTACKCOMPLETE)

// The fighter of a user. The owner's client moves it; all other peers follow.
class Player final : public Character {
public:
    explicit Player(Object& object);
    void OnSpawn() override;
    void OnDespawn() override;
    void Update() override;

    NetVariable<std::int32_t> userIdCS{*this, -1};  // whose it is; set before it is spawned
    SlotType slot{};
    std::shared_ptr<const StructUser> userData;

    const StructUser* GetEquipmentOwner() const override { return userData.get(); }

    Player* Companion() const;  // null while it is away

    // On the owner's client, each frame: where the stick points, in x and z; zero at rest.
    void SkillMoveOrAttack(glm::vec3 stick);

    // Picks the target of its next attack, and notes the nearest enemy, whom the screen points at.
    NetId FoundEnemy();
    NetId enemyNearest = 0;

    // What it does, be it walk or attack, as its owner's client has it; the network tells others.
    Property<PlayerActionTypeClient> typeClient{PlayerActionTypeClient::STOPMOVE};
    void HandleAction(PlayerActionTypeClient action) { typeServer.Set(action); }  // on the server
    void Halt() override;  // what else it does goes on

    static constexpr double invincibleSeconds = 0.3;  // after a hit
    void OnHit(Character& attacker) override;

    // Puts it where the network has it in the current room, or else at its start there.
    void EndSetPosition();

    // On the server: as it leaves, and before the next one of its user spawns.
    BattleUserState DumpUserState() const;
    void RestoreUserState(const BattleUserState& state);

    void GainCoins(std::int32_t count);  // on the server; less than 0 are spent

    TransferNet& transferNet;
    Attacks& attacks;
    ProjectileLauncher& shots;
    Revival& revival;
    Summons& summons;
    Treasures& treasures;
    Pets& pets;
    Hannyas& hannyas;
    Goods& goods;
    Talk& talk;
    Emote& emote;
    ToyNet& toyNet;
    Snowballer* const snowballer;  // with snowballs alone

protected:
    void InitAttribute() override;
    float WalkAnimationSpeed() const override { return 5.5f; }
    void HandleTransform(TransformNetworkData place) override;
    bool IsPlausibleHit(const HitInfo& blow) override;

private:
    glm::vec3 GetSpawnPosition() const;
    void FollowOwner();
    std::vector<glm::vec3> WayTo(glm::vec3 from, const TransformNetworkData& place) const;
    void ApplyEquipmentAbilities();
    void FinalAction(PlayerActionTypeClient action);

    // On the server: where its owner says it is, while it cannot have got there yet.
    std::optional<TransformNetworkData> reportedTransform;
    MovementBudget movementBudget;

    // What its owner has it do, for the others.
    NetVariable<PlayerActionTypeClient> typeServer{*this, PlayerActionTypeClient::STOPMOVE};
    ServerRpc<PlayerActionTypeClient> ActionServerRpc{*this, &Player::HandleAction};
};
