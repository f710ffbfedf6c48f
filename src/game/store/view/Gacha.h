#pragma once
#include "game/store/OpenChest.h"

// Opens a chest, a gift or a gem case before the player's eyes: under a turning sky a card for each
// thing that comes out, then all of them together. Callers have checked that it can be opened. What
// earlier ones have brought, and nobody has seen, comes instead.
void ShowGacha(App& app, GachaType type, int index, bool allOpen = false, int guildId = 0);
void ShowUnseenPieces(App& app);
