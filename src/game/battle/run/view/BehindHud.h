#pragma once

class Fighters;
class Rect;

// Whether an enemy, or the bar above it, is seen behind something that this part of the screen
// shows.
bool HasEnemyBehind(const Fighters& fighters, const Rect& part);
