#pragma once
#include "game/data/ItemScheme.h"

class App;

// Opens a menu in which the player selects one of their four loadouts. `purpose` says what for: for
// example for their own battles, or for the boss that wears their equipment and fights other
// players.
void ChooseLoadout(App& app, ItemSchemeType purpose);
