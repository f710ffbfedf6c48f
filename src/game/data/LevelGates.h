#pragma once

class Tables;

// Guilds are unlocked at player level 5, ranked duels at level 6. From level 6 on, bosses in other
// players' runs can copy the player, too. `medal` is the player's number of medals.
bool GetGuildModeEnable(const Tables& tables, int medal);
bool GetPvpModeEnable(const Tables& tables, int medal);
int GetMedalsToUnlockPvp(const Tables& tables);
