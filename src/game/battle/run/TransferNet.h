#pragma once
#include "engine/core/Task.h"
#include "engine/net/NetVariable.h"
#include "engine/net/RemoteCall.h"
#include "engine/records/Enum.h"

class Player;

// What a client reports about its player: the player has entered the open door, has left it again,
// or has arrived in the room.
ENUM(TransferState, DOORREADY, DOORNOREADY, PLAYERREADY)

// Moves a player from room to room. Their client reports when they are in the door, and when they
// have arrived in the next room.
class TransferNet final : public NetComponent {
public:
    TransferNet(Object& object, Player& player);

    void Update() override;

    // These functions are called on the client of this player.
    void StartRoomTransfer();
    void ReportReadyForRoom();

    Property<bool> isInDoor;
    Event<> leftRoom, enteredRoom;

    // Whether the client reports its player in the door. Set on the server.
    NetVariable<bool> isAtDoor{*this};
    bool CanLeaveRoom() const;

private:
    // Reports when the player enters or leaves the door. In the last room, ends the battle instead.
    void CheckTransferClient();
    // Returns whether the player may go to the next room: not while they have a treasure to choose
    // or a shop open.
    bool CanTransfer() const;
    // Shows the result. If the companion is dead, asks the player to revive them first.
    void EndBattle();
    Task<> Transfer();
    void HandleRoomTransfer(TransferState state, std::int32_t indexPassClient);

    ServerRpc<TransferState, std::int32_t> TransferServerRpc{*this,
                                                             &TransferNet::HandleRoomTransfer};

    Player& player;
};
