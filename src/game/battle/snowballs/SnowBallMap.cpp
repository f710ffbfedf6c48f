#include "game/battle/snowballs/SnowBallMap.h"

#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/Snowballer.h"

static constexpr double timeSpawnHongbao = 4;

SnowBallMap::SnowBallMap(Object& level)
    : Component(level),
      fighters(app.Get<Fighters>()),
      random(fighters.netRandom.seedNet),
      nextEnvelopeDropAt(app.loop.clock.time + timeSpawnHongbao) {}

void SnowBallMap::Update() {
    if (fighters.role.IsServerOrHost()) {
        if (!hasCountdownStarted && app.loop.clock.IsEveryFifthFrame()) CountDown();
        if (app.loop.clock.time >= nextEnvelopeDropAt) DropEnvelopes();
    }
    const Player* me = fighters.Me();
    if (me && !isOver && (me->IsDead() || (me->Companion() && me->Companion()->IsDead())))
        GetReward();
}

void SnowBallMap::CountDown() {
    if (fighters.listPlayer.size() < 2 || !fighters.readyToBattle) return;
    hasCountdownStarted = true;
    for (Player* player : fighters.listPlayer)
        if (!player->IsDead()) player->snowballer->hasCountdownStarted.Set(true);
}

void SnowBallMap::DropEnvelopes() {
    nextEnvelopeDropAt += timeSpawnHongbao;
    if (!hasCountdownStarted || fighters.listPlayer.size() < 2) return;
    for (Player* player : fighters.listPlayer) {
        if (player->IsDead()) continue;
        const bool isP1 = player->slot == SlotType::P1;
        if (const auto position = FindEnvelopePosition(isP1, player->GetNetworkPosition(), random))
            player->snowballer->DropEnvelope(*position);
    }
}

void SnowBallMap::GetReward() {
    const Player* me = fighters.Me();
    if (!me || std::exchange(isOver, true)) return;
    fightEnded.Emit(!me->IsDead());
}
