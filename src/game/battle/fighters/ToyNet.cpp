#include "game/battle/fighters/ToyNet.h"

#include "engine/net/NetSession.h"
#include "game/battle/fighters/Durations.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

// Minimum seconds between notes on average. Short bursts are allowed, so that players can play
// chords with both hands.
static constexpr double minNoteInterval = 0.04;

ToyNet::ToyNet(Object& object, Player& player) : NetComponent(object), player(player) {}

// The toy is removed when the player dies or leaves the room.
void ToyNet::Update() {
    if (!session.IsClient()) return PauseUpdates();
    const bool canUseToy = player.fighters.readyToBattle && !player.IsDead();
    if (!net.IsOwnedLocally()) return SetToy(canUseToy ? sharedToy.Get() : ToyType::NONE);
    if (!canUseToy) HideToy();
}

bool ToyNet::ShowToy(ToyType newToy) {
    if (newToy == ToyType::NONE || !player.emote.CheckClient(EmoteType::TOYSHOW)) return false;
    const glm::vec3 direction =
        newToy == ToyType::DUCK ? glm::vec3(0, 0, 10) : glm::vec3(-10, 0, 10);
    player.LookAt(player.transform.WorldPosition() + direction, turnSeconds);
    SetToy(newToy);
    ToyServerRpc(newToy);
    return true;
}

void ToyNet::HideToy() {
    if (!net.IsOwnedLocally() || toy.Get() == ToyType::NONE) return;
    SetToy(ToyType::NONE);
    ToyServerRpc(ToyType::NONE);
}

void ToyNet::SetToy(ToyType newToy) {
    if (newToy == toy.Get()) return;
    player.emote.StopClient();
    if (newToy != ToyType::NONE) player.emote.PlayClient(EmoteType::TOYSHOW, newToy);
    toy.Set(newToy);
}

void ToyNet::PlayNote(std::int32_t key) {
    if (!net.IsOwnedLocally()) return;
    PlayNoteLocally(key);
    if (!session.IsHost()) PianoKeyServerRpc(key);
}

void ToyNet::PlayNoteLocally(std::int32_t key) {
    if (toy.Get() == ToyType::NONE) return;
    player.emote.PlayClient(EmoteType::TOYPLAY, toy.Get());
    notePlayed.Emit(key);
}

void ToyNet::HandleToy(ToyType newToy) { sharedToy.Set(newToy); }

void ToyNet::HandlePianoKey(std::int32_t key) {
    const bool isValidKey = key >= 0 && key < pianoKeyCount && sharedToy.Get() != ToyType::NONE;
    if (isValidKey && noteThrottle.TryAcquire(minNoteInterval, app.loop.clock.time))
        PianoKeyClientRpc(key);
}

void ToyNet::ShowPianoKey(std::int32_t key) {
    if (!net.IsOwnedLocally()) PlayNoteLocally(key);
}

void ToyNet::HandleHiddenMelodyPlayed() { hasTurkeyCostume.Set(true); }
