#pragma once
#include "game/data/ItemScheme.h"

class App;

// Opens a menu in which the player selects one of the four loadouts for this purpose, such as their
// own battles or the boss that other players fight.
void ChooseLoadout(App& app, ItemSchemeType purpose);
