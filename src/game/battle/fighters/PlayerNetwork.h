#pragma once
#include "engine/net/NetCall.h"
#include "game/battle/fighters/CharacterNetwork.h"
#include "game/battle/fighters/Player.h"

class TransferNet;

// What a player who drops out gets back.
struct BattleUserState {
    TransformNetworkData transformState;
    HPNetworkData hpState;
    MPNetworkData mpState;
    Attribute::Final attributeState;
    TreasuresNetworkData treasuresState;
    NpcTreasuresStateNetworkData npcTreasuresState;
    MerchantStateNetworkData merchantState;
    Attribute::Add attributeAddState;
    Attribute::Multi attributeMultiState;
    std::int32_t indexPass = 0;  // the room where it stood
};

// The networked half of a player. Its owner's client moves it; its user id tells whose it is.
class PlayerNetwork final : public CharacterNetwork {
public:
    explicit PlayerNetwork(Object& object);
    void OnSpawn() override;
    void OnDespawn() override;
    void Update() override;

    NetVariable<std::int32_t> userIdCS{*this, -1};  // set before it is spawned

    // On the server: as it leaves, and before the next one of its user spawns.
    BattleUserState DumpUserState() const;
    void RestoreUserState(const BattleUserState& state);

    // Puts it where the network has it in the current room, or else at its start there.
    void EndSetPosition();

    // What it has found in this run. The server changes these; its treasures are then to be sent.
    TreasuresNetworkData treasures;
    NpcTreasuresStateNetworkData npcTreasures;
    MerchantStateNetworkData merchantGoods;
    ClientCall<TreasuresNetworkData> TreasuresClientRpc{*this, &PlayerNetwork::TakeTreasures};

    Player& player;
    TransferNet& transferNet;

protected:
    bool TakesTransform() const override;

private:
    void TakeAction(PlayerActionTypeClient action);
    void TakeTreasures(TreasuresNetworkData found) { treasures = std::move(found); }

    // What its owner has it do, for the others.
    NetVariable<PlayerActionTypeClient> typeServer{*this, PlayerActionTypeClient::STOPMOVE};
    ServerCall<PlayerActionTypeClient> ActionServerRpc{*this, &PlayerNetwork::TakeAction};
};
