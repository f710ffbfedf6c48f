#pragma once
#include "engine/net/NetVariable.h"
#include "game/battle/fighters/Emote.h"

// The toy that a player has placed, and the notes that are played on it. The player's own client
// changes it first. A client that joins later receives the current toy.
class ToyNet final : public NetComponent {
public:
    ToyNet(Object& object, Player& player);
    void Update() override;

    // Only called on the player's own client:
    bool Show(ToyType next);  // returns false if the player cannot use a toy now
    void Play(std::int32_t key);
    void Hide();
    static constexpr std::int32_t keys = 15;

    // Only for clients, so that views can show the toy:
    Property<ToyType> toy{ToyType::NONE};
    Event<std::int32_t> played;

    // Set when the player has found the hidden melody, which gives them a turkey costume.
    NetVariable<bool> isTurkey{*this};
    ServerRpc<> TurkeyServerRpc{*this, &ToyNet::TakeTurkey};

private:
    void SetToy(ToyType next);
    void PlayKey(std::int32_t key);
    void HandleToy(ToyType next);
    void HandleKey(std::int32_t key);
    void ShowKey(std::int32_t key);
    void TakeTurkey();

    NetVariable<ToyType> shown{*this, ToyType::NONE};
    ServerRpc<ToyType> ToyServerRpc{*this, &ToyNet::HandleToy};
    ServerRpc<std::int32_t> KeyServerRpc{*this, &ToyNet::HandleKey};
    ClientRpc<std::int32_t> KeyClientRpc{*this, &ToyNet::ShowKey};

    Player& player;
    Throttle throttle;
};
