#pragma once
#include "game/kit/view/UiKit.h"

// Finds players by their whole nickname or their id.
void SearchPlayers(App& app);
