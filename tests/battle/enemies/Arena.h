#pragma once
#include "engine/net/NetSession.h"
#include "game/battle/enemies/Enemy.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/HitAreas.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/run/BattleScene.h"
#include "simulation/SimBattle.h"

// A battle with two players who stand still in the first room, and the enemies that a test adds.
struct Arena {
    Arena() : battle({.delay = 0.05}, 1, {.usesBots = false, .killsEnemies = false}) {
        for (int userId : {1, 2}) battle.Join(userId);
        battle.Run(3);
        RemoveEnemies();
    }

    void RemoveEnemies() {
        BattleScene& scene = GetScene();
        for (const WeakRef<Character>& enemy : scene.fighters.listEnemy)
            if (enemy) enemy->session.Despawn(enemy->object);
        scene.fighters.listEnemy.clear();
    }

    // Adds an enemy on the server, at this offset from the first player.
    Enemy& AddEnemy(int kind, float offsetZ, float offsetX = 0) {
        NetSession& session = battle.server.app.Get<NetSession>();
        Object& enemy = session.Create(std::to_string(kind));
        auto& transform = *enemy.Find<Transform>();
        transform.position = GetPlayerPosition(1) + glm::vec3(offsetX, 0, offsetZ);
        transform.SetYaw(180);
        session.Spawn(enemy);
        return *enemy.Find<Enemy>();
    }

    BattleScene& GetScene() { return battle.server.app.Get<BattleScene>(); }
    glm::vec3 GetPlayerPosition(int player) {
        return (player == 1 ? GetScene().fighters.P1 : GetScene().fighters.P2)
            ->transform.WorldPosition();
    }
    Enemy& GetClientCopy(int client, const Enemy& enemy) {
        return *battle.clients[client].app.Get<NetSession>().Find<Enemy>(enemy.net.Id());
    }

    SimBattle battle;
};
