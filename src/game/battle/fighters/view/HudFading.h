#pragma once
#include <initializer_list>

class Fighters;
class Rect;

// Returns whether an enemy or its health bar is behind a visible part of this UI element.
bool HasEnemyBehind(const Fighters& fighters, const Rect& element);

// Call this each frame. Makes the UI elements transparent while an enemy is behind one of them, so
// that the player sees its attacks. `minAlpha` is their lowest opacity. It sets their
// `alpha` itself, so use SetVisible to hide them.
void FadeInFrontOfEnemies(const Fighters& fighters, std::initializer_list<Rect*> elements,
                          float minAlpha = 0.3f);
