#include "game/battle/fighters/ToyNet.h"

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Durations.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

// Average seconds between notes; chords with both hands must be possible.
static constexpr double perKey = 0.04;

ToyNet::ToyNet(Object& object, Player& player) : NetComponent(object), player(player) {}

// The toy is removed when the player dies or leaves the room.
void ToyNet::Update() {
    if (!session.IsClient()) return Sleep();
    const bool mayPlay = player.fighters.readyToBattle && !player.IsDead();
    if (!net.IsOwnedLocally()) return SetToy(mayPlay ? shown.Get() : ToyType::NONE);
    if (!mayPlay) Hide();
}

bool ToyNet::Show(ToyType next) {
    if (next == ToyType::NONE || !player.emote.CheckClient(EmoteType::TOYSHOW)) return false;
    const glm::vec3 way = next == ToyType::DUCK ? glm::vec3(0, 0, 10) : glm::vec3(-10, 0, 10);
    player.LookAt(player.transform.WorldPosition() + way, turnSeconds);
    SetToy(next);
    ToyServerRpc(next);
    return true;
}

void ToyNet::Hide() {
    if (!net.IsOwnedLocally() || toy.Get() == ToyType::NONE) return;
    SetToy(ToyType::NONE);
    ToyServerRpc(ToyType::NONE);
}

void ToyNet::SetToy(ToyType next) {
    if (next == toy.Get()) return;
    player.emote.StopClient();
    if (next != ToyType::NONE) player.emote.PlayClient(EmoteType::TOYSHOW, next);
    toy.Set(next);
}

void ToyNet::Play(std::int32_t key) {
    if (!net.IsOwnedLocally()) return;
    PlayKey(key);
    if (!session.IsHost()) KeyServerRpc(key);
}

void ToyNet::PlayKey(std::int32_t key) {
    if (toy.Get() == ToyType::NONE) return;
    player.emote.PlayClient(EmoteType::TOYPLAY, toy.Get());
    played.Emit(key);
}

void ToyNet::HandleToy(ToyType next) { shown.Set(next); }

void ToyNet::HandleKey(std::int32_t key) {
    const bool isKey = key >= 0 && key < keys && shown.Get() != ToyType::NONE;
    if (isKey && throttle.TryAcquire(perKey, app.loop.clock.time)) KeyClientRpc(key);
}

void ToyNet::ShowKey(std::int32_t key) {
    if (!net.IsOwnedLocally()) PlayKey(key);
}

void ToyNet::TakeTurkey() { isTurkey.Set(true); }
