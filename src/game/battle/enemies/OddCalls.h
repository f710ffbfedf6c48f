#pragma once

struct ClipEventContext;

// What only one or two kinds of enemies can do. All of it on the server.
void Forward(const ClipEventContext& now);    // the dream dragon's step before each claw
void Explode(const ClipEventContext& now);    // the bee's end
void SpawnMini(const ClipEventContext& now);  // the fox calls her cubs, unless she is alone
void Turn(const ClipEventContext& now);       // DEGREES SECONDS: the snake looks around
void ThrowSword(const ClipEventContext& now);
void Staff(const ClipEventContext& now);     // the player boss shoots
void Swing(const ClipEventContext& now);     // its weapon comes down: some treasures join in
void ShadowTo(const ClipEventContext& now);  // WHERE SECONDS: is there after them; its ball at once
