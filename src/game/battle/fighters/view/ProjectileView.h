#pragma once
#include <string_view>

class App;
class Projectile;

// Shows a flying projectile and the effect at its end.
void ShowProjectile(Projectile& projectile);

// Play the sounds of a projectile by the name of its effect.
void PlayProjectileLaunchSound(App& app, std::string_view effect);
void PlayProjectileHitSound(App& app, std::string_view effect, bool hasHit);
