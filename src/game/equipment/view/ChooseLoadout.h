#pragma once
#include "game/data/ItemScheme.h"

class App;

// Opens a menu in which the player selects one of their four loadouts for this purpose.
void ChooseLoadout(App& app, ItemSchemeType purpose);
