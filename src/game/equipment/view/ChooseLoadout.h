#pragma once
#include "game/data/ItemScheme.h"

class App;

// A sheet of the four loadouts: which one the player fights in, or their boss does.
void ChooseLoadout(App& app, ItemSchemeType purpose);
