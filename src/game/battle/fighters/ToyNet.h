#pragma once
#include "engine/net/NetVariable.h"
#include "game/battle/fighters/Emote.h"

// The toy that a player has put down, and what it plays on it. Its owner's client is the first to
// know; who comes later finds the toy there.
class ToyNet final : public NetPart {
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
    ServerCall<> TurkeyServerRpc{*this, &ToyNet::TakeTurkey};

private:
    void Put(ToyType next);
    void Sound(std::int32_t key);
    void TakeToy(ToyType next);
    void TakeKey(std::int32_t key);
    void ShowKey(std::int32_t key);
    void TakeTurkey();

    NetVariable<ToyType> shown{*this, ToyType::NONE};
    ServerCall<ToyType> ToyServerRpc{*this, &ToyNet::TakeToy};
    ServerCall<std::int32_t> KeyServerRpc{*this, &ToyNet::TakeKey};
    ClientCall<std::int32_t> KeyClientRpc{*this, &ToyNet::ShowKey};

    Player& player;
    Pace pace;
};
