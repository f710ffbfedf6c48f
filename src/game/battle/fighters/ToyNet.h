#pragma once
#include "engine/net/NetVariable.h"
#include "game/battle/fighters/Emote.h"

// The toy that a player has placed, and the notes that are played on it. The player's own client
// changes it first.
class ToyNet final : public NetComponent {
public:
    ToyNet(Object& object, Player& player);
    void Update() override;

    // Only called on the player's own client:
    bool ShowToy(ToyType newToy);  // returns false if the player cannot use a toy now
    void PlayNote(std::int32_t key);
    void HideToy();
    static constexpr std::int32_t pianoKeyCount = 15;

    // Only for clients, so that views can show the toy:
    Property<ToyType> toy{ToyType::NONE};
    Event<std::int32_t> notePlayed;

    // Set when the player has found the hidden melody, which gives them a turkey costume.
    NetVariable<bool> hasTurkeyCostume{*this};
    ServerRpc<> TurkeyServerRpc{*this, &ToyNet::HandleHiddenMelodyPlayed};

private:
    void SetToy(ToyType newToy);  // shows or removes the toy on this peer
    void PlayNoteLocally(std::int32_t key);
    void HandleToy(ToyType newToy);
    void HandlePianoKey(std::int32_t key);
    void ShowPianoKey(std::int32_t key);
    void HandleHiddenMelodyPlayed();

    NetVariable<ToyType> sharedToy{*this, ToyType::NONE};  // what the other client shows
    ServerRpc<ToyType> ToyServerRpc{*this, &ToyNet::HandleToy};
    ServerRpc<std::int32_t> PianoKeyServerRpc{*this, &ToyNet::HandlePianoKey};
    ClientRpc<std::int32_t> PianoKeyClientRpc{*this, &ToyNet::ShowPianoKey};

    Player& player;
    Throttle noteThrottle;
};
