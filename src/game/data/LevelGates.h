#pragma once

class Tables;

// Guilds are unlocked at player level 5, fights against other players at level 6. The level depends
// on the player's number of medals. If the table of levels does not contain level 5 or 6, the
// feature stays locked.
bool GetGuildModeEnable(const Tables& tables, int medal);
bool GetPvpModeEnable(const Tables& tables, int medal);
int GetMedalsToUnlockPvp(const Tables& tables);
