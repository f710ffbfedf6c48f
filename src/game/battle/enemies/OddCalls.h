#pragma once

struct Moment;

// What only one or two kinds of enemies can do. All of it on the server.
void Forward(const Moment& now);    // the dream dragon's step before each claw
void Explode(const Moment& now);    // the bee's end
void SpawnMini(const Moment& now);  // the fox calls her cubs, unless she is alone
void Turn(const Moment& now);       // DEGREES SECONDS: the snake looks around
void ThrowSword(const Moment& now);
void Staff(const Moment& now);     // the player boss shoots
void Swing(const Moment& now);     // its weapon comes down: some treasures join in
void ShadowTo(const Moment& now);  // WHERE SECONDS: is there after them; its ball at once
