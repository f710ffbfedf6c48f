#pragma once
#include <initializer_list>

class Fighters;
class Rect;

// Whether an enemy, or the bar above it, is seen behind something that this part of the screen
// shows.
bool HasEnemyBehind(const Fighters& fighters, const Rect& part);

// They keep their places, but nobody strikes unseen from behind them. Called at each frame, with
// the share of them that stays.
void FadeOverEnemies(const Fighters& fighters, std::initializer_list<Rect*> elements,
                     float minAlpha = 0.3f);
