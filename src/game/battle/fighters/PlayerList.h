#pragma once
#include "game/battle/fighters/Player.h"
#include "game/battle/run/BattleScene.h"

// The players of a battle, in the order in which they came. `action` takes a Player&.

template <class Action>
void EachIncludeDead(const BattleScene& scene, Action action) {
    for (std::size_t i = 0; i < scene.listPlayer.size(); ++i) action(*scene.listPlayer[i]);
}

template <class Action>
void EachLive(const BattleScene& scene, Action action) {
    EachIncludeDead(scene, [&](Player& player) {
        if (!player.IsDead()) action(player);
    });
}

inline int GetPlayerLiveCount(const BattleScene& scene) {
    int count = 0;
    EachLive(scene, [&](const Player&) { ++count; });
    return count;
}

inline bool IsPlayerAllDead(const BattleScene& scene) { return GetPlayerLiveCount(scene) == 0; }
