#pragma once

class Fighters;
struct RoomActor;

// Create enemies. Only the server or host calls these functions, after its session has started.
void AddEnemy(Fighters& fighters);  // replaces the previous room's enemies by those of this room
void AddEnemy(Fighters& fighters, const RoomActor& actor);  // spawns one more enemy
