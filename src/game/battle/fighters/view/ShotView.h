#pragma once
#include <string_view>

class App;
class Projectile;

// Shows a shot on its way, and how it ends.
void ShowProjectile(Projectile& shot);

// The same of enemies' shots, which are shown elsewhere, by the name of their effect.
void PlayProjectileLaunchSound(App& app, std::string_view effect);
void PlayProjectileHitSound(App& app, std::string_view effect, bool hasHit);
