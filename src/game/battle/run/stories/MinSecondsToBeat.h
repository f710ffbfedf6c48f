#pragma once

class Tables;
struct StructUser;

// Returns how many seconds a player needs at least to beat a boss with the equipment of the player
// `boss`, even with perfect play and the best treasures. The game server refuses faster wins as
// cheating. `inspect balance ranked` shows how much longer bots need.
double GetMinSecondsToBeat(const Tables& tables, const StructUser& boss, const StructUser& player);
