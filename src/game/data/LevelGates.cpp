#include "game/data/LevelGates.h"

#include <limits>

static int MedalsOf(const Tables& tables, int level) {
    const MedalData* row = tables.GetMedalByLevel(level).second;
    return row ? row->medal : std::numeric_limits<int>::max();
}

int MedalsOfPvp(const Tables& tables) { return MedalsOf(tables, 6); }

bool GetGuildModeEnable(const Tables& tables, int medal) { return medal >= MedalsOf(tables, 5); }
bool GetPvpModeEnable(const Tables& tables, int medal) { return medal >= MedalsOfPvp(tables); }
