#pragma once

struct ClipEventContext;

// Clip events that only one or two kinds of enemies use. All of them run on the server.
// the dream dragon steps forward before each claw attack
void Forward(const ClipEventContext& now);
void Explode(const ClipEventContext& now);    // the bee explodes and dies
void SpawnMini(const ClipEventContext& now);  // the fox summons a cub, unless she is the last enemy
// arguments DEGREES SECONDS: the snake turns to look around
void Turn(const ClipEventContext& now);
void ThrowSword(const ClipEventContext& now);
void Staff(const ClipEventContext& now);  // the recorded player shoots projectiles with a staff
// the recorded player's weapon hits; this triggers some treasures
void Swing(const ClipEventContext& now);
// arguments PLACE SECONDS: teleports the enemy after this time
void ShadowTo(const ClipEventContext& now);
