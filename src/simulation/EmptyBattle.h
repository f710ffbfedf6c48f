#pragma once
#include "engine/core/App.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/run/BattleScene.h"

struct StateMachine;

// A battle scene with everything that a fighter needs, but without players and enemies.
class EmptyBattle {
public:
    // `rooms`: ids of the rooms; if empty, the battle has those of a run.
    explicit EmptyBattle(App& app, int map = 1, std::vector<std::int32_t> rooms = {5});

    static constexpr int playerCharacterId = 0, enemyCharacterId = 101;
    Character& AddFighter(int kind, glm::vec3 position = {},
                          const StateMachine* stateMachine = nullptr);

    Object& scene;
};
