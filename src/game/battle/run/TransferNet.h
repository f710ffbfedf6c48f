#pragma once
#include "engine/core/Task.h"
#include "engine/net/NetCall.h"
#include "engine/net/NetVariable.h"
#include "engine/records/Enum.h"

class Player;

// What a client says of its player: it has stepped into the open door, or out again; it stands in
// the room.
ENUM(TransferState, DOORREADY, DOORNOREADY, PLAYERREADY)

// Takes a player from room to room. Its owner's client watches the door; when all players are in
// it, the server moves the battle on, each client sets up the next room, and once they are there it
// begins.
class TransferNet final : public NetComponent {
public:
    TransferNet(Object& object, Player& player);

    // Of the owner's client.
    void CheckTransferClient();    // every fifth frame
    void TransferStartAtClient();  // once the battle is in the next room
    void ReportReady();            // the player stands in the current one

    Property<bool> isInDoor;  // it is in the door
    Event<> leftRoom, enteredRoom;

    // On the server
    NetVariable<bool> isAtDoor{*this};  // until it is in the next room
    int readyPass = -1;                 // the room in which its client has said to be
    bool CanLeave() const;

private:
    bool CanTransfer() const;  // nothing is left to choose
    void EndBattle();
    Task<> Transfer();
    void HandleTransfer(TransferState state, std::int32_t indexPassClient);

    ServerRpc<TransferState, std::int32_t> TransferServerRpc{*this, &TransferNet::HandleTransfer};

    Player& player;
};
