#pragma once

struct ClipEventContext;

// Clip events that only one or two kinds of enemies use. All of them run on the server.
void Forward(const ClipEventContext& context);     // the dragon steps forward
void ExplodeBee(const ClipEventContext& context);  // the bee explodes and dies
// The fox summons a cub, unless no other enemy is left or there are enough cubs.
void SpawnFoxCub(const ClipEventContext& context);
// arguments DEGREES SECONDS
void TurnSnakeToLookAround(const ClipEventContext& context);
void ThrowSword(const ClipEventContext& context);
void ShootWithStaff(
    const ClipEventContext& context);  // the recorded player shoots projectiles with a staff
// the recorded player's weapon hits; this triggers some treasures
void OnBossAttackLands(const ClipEventContext& context);
// arguments PLACE SECONDS: teleports the enemy after this time
void TeleportEnemy(const ClipEventContext& context);
