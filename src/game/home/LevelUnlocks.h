#pragma once
#include <optional>
#include <string>
#include <string_view>

struct LookItem;
struct MedalData;
class Tables;

struct UnlockExplanation {
    std::string title, content;
    std::string picture;
    int quality = 0;             // quality that colours the picture's frame and the title; 0: none
    bool hasNarrowText = false;  // aligns a long text to the left, in a narrower column
};

// What a row of the level table unlocks, as the level screen shows it.
struct LevelUnlock {
    std::string category, title;  // kind and name of the unlocked feature
    std::string picture;
    int quality = 0;  // quality that colours the picture's frame; 0: no frame
    UnlockExplanation explanation;
};

extern const std::string_view rankedRewardsText;

LevelUnlock GetLevelUnlock(const Tables& tables, const MedalData& row);

// Returns the item that star chests can contain from this level on. Most rows unlock none.
std::optional<LookItem> GetUnlockedItem(const MedalData& row);
