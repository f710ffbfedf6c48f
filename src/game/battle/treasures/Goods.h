#pragma once
#include "engine/net/NetCall.h"
#include "engine/records/Record.h"

class Player;

// What lies ready for a player in one room. Who returns to the battle gets it back.
struct GoodsState {
    std::int32_t pass = -1;          // the room
    std::vector<std::int32_t> left;  // treasures, by id
    // Whether the player has the gift of a room's first, second, third person: one each in a
    // battle.
    std::vector<std::uint8_t> gifts = {0, 0, 0};
    RECORD(GoodsState, pass, left, gifts)
};

// What a player can have without a fight: the merchant's goods, what a chest holds, and gifts. The
// server lays it out for each player alone, as the room begins, and says what is left whenever the
// player has asked for something, granted or not.
class Goods final : public NetComponent {
public:
    Goods(Object& object, Player& player);
    void OnSpawn() override;

    std::vector<std::int32_t> Offer() const;       // none while the server has not answered
    std::int32_t GetPrice(std::int32_t id) const;  // chests cost nothing
    bool CanPay(std::int32_t id) const;

    // Its owner takes one of them, paying for it, or the gift of somebody in the room.
    void RequestTreasure(std::int32_t id);
    void RequestGift(std::int32_t indexNPC);

    void SendTo(ClientId client) { GoodsClientRpc.To(client, state); }  // who has just come

    std::int32_t GetPendingRequest() const {
        return pendingRequest;
    }  // what the server has not answered yet; or 0

    bool isBrowsing = false;  // its owner looks through them, and does not leave the room meanwhile

    GoodsState state;

private:
    void PrepareOffer();
    void HandleRequest(std::int32_t id);
    void HandleGiftRequest(std::int32_t indexNPC);
    void HandleState(GoodsState now);

    ServerRpc<std::int32_t> GoodsServerRpc{*this, &Goods::HandleRequest};
    ServerRpc<std::int32_t> NPCTreasureServerRpc{*this, &Goods::HandleGiftRequest};
    ClientRpc<GoodsState> GoodsClientRpc{*this, &Goods::HandleState};

    Player& player;
    std::int32_t pendingRequest = 0;
};
