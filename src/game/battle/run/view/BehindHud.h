#pragma once
#include "engine/screen/canvas/Geometry.h"

class Fighters;

// Whether an enemy, or the bar above it, is seen in that part of the screen.
bool HasEnemyBehind(const Fighters& fighters, const Box& part);
