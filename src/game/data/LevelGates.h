#pragma once
#include "game/data/Tables.h"

// Guilds open to players at level 5, fights against other players at level 6. Without a table of
// levels both stay closed.
bool GetGuildModeEnable(const Tables& tables, int medal);
bool GetPvpModeEnable(const Tables& tables, int medal);
int MedalsOfPvp(const Tables& tables);  // from which on they are open
