#pragma once
#include <string>

#include "game/data/StructUser.h"
#include "game/data/Tables.h"

// A text that explains something, with its picture.
struct Explanation {
    std::string title, content, picture;
    int quality = 0;        // of the frame and the title; 0: plain
    bool isNarrow = false;  // for long texts
};

// What a row of the table of levels unlocks, as the level screen shows it.
struct LevelUnlock {
    std::string note, title, picture;
    int quality = 0;  // of the frame; 0: none
    Explanation explanation;
};

extern const std::string_view rankedRewardsText;  // of a ranked season, as players read them

LevelUnlock GetLevelUnlock(const Tables& tables, const MedalData& row);

// The piece that star chests hold from the level of this row on. Most rows open none.
std::optional<LookItem> GetUnlockedItem(const MedalData& row);
