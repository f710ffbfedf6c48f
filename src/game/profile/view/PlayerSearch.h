#pragma once
#include "game/ui/view/UiKit.h"

// Opens a dialog to find players by their complete nickname or their id.
void SearchPlayers(App& app);
