#pragma once

class Projectile;

// Shows a shot on its way, and how it ends.
void ShowShot(Projectile& shot);
