#pragma once

class BattleScene;

// Puts the enemies of the current room in their places; those of the room before go. Of the server
// or host, once its session has started.
void AddEnemy(BattleScene& scene);
