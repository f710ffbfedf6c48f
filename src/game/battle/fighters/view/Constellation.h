#pragma once

class Character;

// Shows the enemy's constellation, a picture made of stars, where the enemy has died. The picture
// drifts a little away from the fighter who has defeated the enemy. It is not shown for bosses,
// for summoned enemies, and if a trap has killed the enemy.
void ShowConstellationWhereEnemyDied(const Character& enemy);
