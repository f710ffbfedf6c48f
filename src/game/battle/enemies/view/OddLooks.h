#pragma once
#include "game/battle/enemies/view/EnemyLooks.h"

class Enemy;

void AddOddLook(Enemy& enemy, OddLook look);
