#pragma once
#include "engine/net/RemoteCall.h"
#include "engine/records/Record.h"

class Player;

// The treasures and gifts that a player can take. A player who reconnects gets the same state back.
struct GoodsState {
    std::int32_t pass = -1;          // index of the room that offers the treasures in `left`
    std::vector<std::int32_t> left;  // ids of the treasures that the player has not taken yet
    // 1 if the NPC at this position in the list of a room's NPCs has given its gift. Never reset:
    // after that, NPCs at the same position in later rooms give nothing.
    std::vector<std::uint8_t> gifts = {0, 0, 0};
    RECORD(GoodsState, pass, left, gifts)
};

// The treasures that a player can get without a fight: the merchant's goods, the contents of a
// chest, and gifts of NPCs. The server chooses goods and contents for each player.
class Goods final : public NetComponent {
public:
    Goods(Object& object, Player& player);
    void OnSpawn() override;

    std::vector<std::int32_t> GetOfferedTreasures() const;  // ids; empty while a request is pending
    std::int32_t GetPrice(std::int32_t id) const;           // 0 for the contents of a chest
    bool CanAfford(std::int32_t id) const;

    // Requests from the player's client: to take or buy a treasure, or to receive an NPC's gift.
    void RequestTreasure(std::int32_t id);
    void RequestGift(std::int32_t indexNPC);

    // for a player who has just connected
    void SendStateTo(ClientId client) { GoodsClientRpc.CallOnClient(client, state); }

    // id of the treasure whose request the server has not answered yet, or 0
    std::int32_t GetPendingTreasureId() const { return pendingTreasureId; }

    // the player is looking at the goods; this prevents the player from leaving the room
    bool isBrowsingShop = false;

    GoodsState state;

private:
    void PrepareTreasureOffer();
    void HandleTreasureRequest(std::int32_t id);
    void HandleGiftRequest(std::int32_t indexNPC);
    void HandleState(GoodsState newState);

    ServerRpc<std::int32_t> GoodsServerRpc{*this, &Goods::HandleTreasureRequest};
    ServerRpc<std::int32_t> NPCTreasureServerRpc{*this, &Goods::HandleGiftRequest};
    ClientRpc<GoodsState> GoodsClientRpc{*this, &Goods::HandleState};

    Player& player;
    std::int32_t pendingTreasureId = 0;
};
