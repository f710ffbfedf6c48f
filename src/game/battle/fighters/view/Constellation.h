#pragma once

class Character;

// Shows the enemy's constellation, a picture made of stars, where the enemy has died. The picture
// drifts a little away from the fighter who has defeated the enemy.
void ShowConstellationWhereEnemyDied(const Character& enemy);
