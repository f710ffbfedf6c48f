#pragma once
#include "game/ui/view/UiKit.h"

// Finds players by their whole nickname or their id.
void SearchPlayers(App& app);
