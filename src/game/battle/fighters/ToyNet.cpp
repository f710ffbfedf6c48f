#include "game/battle/fighters/ToyNet.h"

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Durations.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

static constexpr double perKey = 0.04;  // seconds on average, with chords of both hands

ToyNet::ToyNet(Object& object, Player& player) : NetPart(object), player(player) {}

// It is put away when the player falls, or when the room is left.
void ToyNet::Update() {
    if (!session.IsClient()) return Rest();
    const bool mayPlay = player.fighters.readyToBattle && !player.IsDead();
    if (!net.IsOwned()) return Put(mayPlay ? shown.Get() : ToyType::NONE);
    if (!mayPlay) Hide();
}

bool ToyNet::Show(ToyType next) {
    if (next == ToyType::NONE || !player.emote.CheckClient(EmoteType::TOYSHOW)) return false;
    const glm::vec3 way = next == ToyType::DUCK ? glm::vec3(0, 0, 10) : glm::vec3(-10, 0, 10);
    player.LookAt(player.transform.WorldPosition() + way, turnSeconds);
    Put(next);
    ToyServerRpc(next);
    return true;
}

void ToyNet::Hide() {
    if (!net.IsOwned() || toy.Get() == ToyType::NONE) return;
    Put(ToyType::NONE);
    ToyServerRpc(ToyType::NONE);
}

void ToyNet::Put(ToyType next) {
    if (next == toy.Get()) return;
    player.emote.StopClient();
    if (next != ToyType::NONE) player.emote.PlayClient(EmoteType::TOYSHOW, next);
    toy.Set(next);
}

void ToyNet::Play(std::int32_t key) {
    if (!net.IsOwned()) return;
    Sound(key);
    if (!session.IsHost()) KeyServerRpc(key);
}

void ToyNet::Sound(std::int32_t key) {
    if (toy.Get() == ToyType::NONE) return;
    player.emote.PlayClient(EmoteType::TOYPLAY, toy.Get());
    played.Emit(key);
}

void ToyNet::TakeToy(ToyType next) { shown.Set(next); }

void ToyNet::TakeKey(std::int32_t key) {
    const bool isKey = key >= 0 && key < keys && shown.Get() != ToyType::NONE;
    if (isKey && pace.Allows(perKey, app.loop.clock.time)) KeyClientRpc(key);
}

void ToyNet::ShowKey(std::int32_t key) {
    if (!net.IsOwned()) Sound(key);
}

void ToyNet::TakeTurkey() { isTurkey.Set(true); }
