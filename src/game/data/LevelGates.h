#pragma once
#include "game/data/Tables.h"

// Guilds are unlocked at player level 5, fights against other players at level 6. The level depends
// on the player's number of medals (`medal`). If the table of levels does not contain level 5 or 6,
// the feature stays locked.
bool GetGuildModeEnable(const Tables& tables, int medal);  // whether guilds are unlocked
bool GetPvpModeEnable(const Tables& tables, int medal);    // whether player fights are unlocked
int GetMedalsToUnlockPvp(const Tables& tables);  // medals that unlock fights against other players
