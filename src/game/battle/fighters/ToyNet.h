#pragma once
#include "engine/net/NetVariable.h"
#include "game/battle/fighters/Emote.h"

// The toy that a player has put down, and what it plays on it. Its owner's client is the first to
// know; who comes later finds the toy there.
class ToyNet final : public NetComponent {
public:
    ToyNet(Object& object, Player& player);
    void Update() override;

    // Of its owner's client
    bool Show(ToyType next);  // false when the player has other things to do
    void Play(std::int32_t key);
    void Hide();
    static constexpr std::int32_t keys = 15;

    // On clients, for whoever shows it
    Property<ToyType> toy{ToyType::NONE};
    Event<std::int32_t> played;

    // For whoever finds the hidden tune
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
