#pragma once

class BattleScene;
struct RoomActor;

// Puts the enemies of the current room in their places; those of the room before go. Of the server
// or host, once its session has started.
void AddEnemy(BattleScene& scene);
void AddEnemy(BattleScene& scene, const RoomActor& actor);  // one more
