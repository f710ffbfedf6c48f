#pragma once
#include <span>

#include "game/data/Attributes.h"

struct LookItem;
struct LookScoreMeta;

// An item reaches higher levels when the player gets more copies of it. Its attributes depend on
// its level, on its gems and, for epic and legendary items, on the player's level.

inline constexpr int LookMaxLevel = 30;
// The tables have one row for each level of an item. The title and the story that players see are
// read from the row of this level.
inline constexpr int LookStoryLevel = 10;

// Returns how many copies an item of this quality must have in total to reach each of its levels.
// The first entry is for its lowest level, which depends on the quality. Empty for unknown
// qualities.
std::span<const int> GetCopiesForLevels(int quality);

int GetLookLevel(const LookItem& item);  // 0 while its quality is unknown

struct LookLevel {  // an item's level, and the copies on the way to the next one
    int level = 0;
    int collectedCopies = 0;  // copies since reaching this level; `maxCount` at the highest level
    int maxCount = 0;         // copies needed from this level to the next
};
LookLevel CountToLevel(int count, int quality);  // for this number of copies

std::string GetImageUri(const LookItem& item);

// Sets the item's quality from the tables, because the game server does not send it.
LookItem FillInQuality(const Tables& tables, LookItem item);

// Returns how much the item adds to the equipment score, without its gems. Null if the item's
// quality is not set.
const LookScoreMeta* GetLookScore(const Tables& tables, const LookItem& item);

struct LookFacade {  // what screens show about an item
    std::string title, story, imageUri;
    int level = 0, quality = 0;
    AttrsWrapper::TextColumns attributes;         // includes the attributes of the gems
    AttrsWrapper::TextColumns attributesAndGems;  // `attributes`, followed by a row of gem icons
};

// Returns what an item and its gems add to the attributes of a player of this level. Empty if the
// item is unknown or its quality is not set.
AttrsWrapper GetAttrsWrapper(const Tables& tables, const LookItem& item, int playerLevel);

// If `myself` is true, empty and locked gem slots are shown, too. Returns nothing if this version
// of the game does not know the item.
std::optional<LookFacade> ToLookFacade(const Tables& tables, const LookItem& item, bool myself,
                                       int playerLevel);
