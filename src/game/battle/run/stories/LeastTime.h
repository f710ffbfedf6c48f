#pragma once

class Tables;
struct StructUser;

// Seconds in which nobody beats a recorded player, however well they play and whatever treasures
// chance gives them: less than the best need. `inspect balance ranked` shows by how much.
double MinSecondsToBeat(const Tables& tables, const StructUser& boss, const StructUser& player);
