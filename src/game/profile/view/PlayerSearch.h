#pragma once
#include "game/kit/view/UiKit.h"

// Finds players by their whole nickname or their id.
void SearchPlayers(App& app);

// Makes the rectangle a bar that leads there.
void AddSearchBar(Rect& bar);
