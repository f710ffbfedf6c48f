#pragma once
#include "game/data/Tables.h"

// Guilds are unlocked at player level 5, fights against other players at level 6. Both stay locked
// if the table does not contain the level.
bool GetGuildModeEnable(const Tables& tables, int medal);  // whether guilds are unlocked
bool GetPvpModeEnable(const Tables& tables, int medal);    // whether player fights are unlocked
int GetMedalsToUnlockPvp(const Tables& tables);  // medals that unlock fights against other players
