#pragma once
#include "game/battle/enemies/view/EnemyLooks.h"

class Enemy;

void AddSpecialVisual(Enemy& enemy, SpecialVisual look);
