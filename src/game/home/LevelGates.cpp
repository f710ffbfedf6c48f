#include "game/home/LevelGates.h"

static bool HasReached(const Tables& tables, int level, int medal) {
    const MedalData* row = tables.GetMedalByLevel(level).second;
    return row && medal >= row->medal;
}

bool GetGuildModeEnable(const Tables& tables, int medal) { return HasReached(tables, 5, medal); }
bool GetPvpModeEnable(const Tables& tables, int medal) { return HasReached(tables, 6, medal); }
