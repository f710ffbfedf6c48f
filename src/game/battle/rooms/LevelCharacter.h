#pragma once

class Fighters;
struct RoomActor;

// Puts the enemies of the current room in their places; those of the room before go. Of the server
// or host, once its session has started.
void AddEnemy(Fighters& fighters);
void AddEnemy(Fighters& fighters, const RoomActor& actor);  // one more
