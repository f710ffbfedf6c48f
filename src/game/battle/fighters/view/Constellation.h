#pragma once

class Character;

// It drifts a little away from the fighter who has defeated the enemy. Bosses have none.
void SpawnConstellation(const Character& enemy);  // shows a constellation where an enemy dies
