#pragma once

class Character;

// Shows the constellation that appears when an enemy dies. It drifts a little away from the fighter
// who has defeated the enemy. Bosses have none.
void SpawnConstellation(const Character& enemy);
