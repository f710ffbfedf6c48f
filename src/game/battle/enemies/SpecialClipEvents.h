#pragma once

struct ClipEventContext;

// Clip events that only a few kinds of enemies use. All of them run on the server.
void Forward(const ClipEventContext& context);  // the dragon steps forward
// The bee dies a moment later. The events VFX and Damage are its explosion.
void ExplodeBee(const ClipEventContext& context);
// The fox summons a cub, if another enemy is still alive and there are not too many cubs yet.
void SpawnFoxCub(const ClipEventContext& context);
// Arguments: the angle in degrees, and the seconds that the turn takes.
void TurnSnakeToLookAround(const ClipEventContext& context);
void ThrowSword(const ClipEventContext& context);
// The PlayerBoss shoots projectiles with its staff.
void ShootWithStaff(const ClipEventContext& context);
// The PlayerBoss swings its weapon in a thunder attack, whether or not it hits anybody.
void TriggerBossTreasuresOnWeaponSwing(const ClipEventContext& context);
// Arguments: the destination, and the seconds until the enemy arrives there. The destination is
// "beside" or "behind" the target, or a "corner" of the area around the enemy's spawn position.
void TeleportEnemy(const ClipEventContext& context);
