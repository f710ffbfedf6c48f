#pragma once

class Fighters;
struct RoomActor;

// Replaces the enemies of the previous room by those of the current room. Called by the server or
// host after its session has started.
void AddEnemy(Fighters& fighters);
void AddEnemy(Fighters& fighters, const RoomActor& actor);  // spawns one more enemy
