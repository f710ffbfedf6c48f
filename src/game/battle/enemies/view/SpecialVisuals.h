#pragma once
#include "game/battle/fighters/view/EnemyAppearances.h"

class Enemy;

void AddSpecialVisual(Enemy& enemy, SpecialVisual visual);
