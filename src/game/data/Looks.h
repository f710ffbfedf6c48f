#pragma once
#include <span>

#include "game/data/Attributes.h"
#include "game/data/StructUser.h"

// A piece of equipment grows by its copies. What it adds depends on its level, on its gems and, for
// epic and legendary pieces, on the level of the player who wears it.

inline constexpr int LookMaxLevel = 30;
inline constexpr int LookStoryLevel = 10;  // whose row tells what the piece is called

// The copies at which a piece of a quality gains a level, in all. Empty for other qualities.
std::span<const int> CopiesPerLevel(int quality);

int GetLookLevel(const LookItem& piece);  // 0 while its quality is unknown

struct LookLevel {
    int level = 0, currCount = 0, maxCount = 0;  // and how far it is to the next
};
LookLevel CountToLevel(int count, int quality);

std::string GetImageUri(const LookItem& piece);

// Fills in the quality from the tables. Every piece that comes from the game server goes through
// it.
LookItem WithQuality(const Tables& tables, LookItem piece);

const LookScoreMeta* GetLookScore(const Tables& tables, const LookItem& piece);

// A piece as screens show it.
struct LookFacade {
    std::string title, story, imageUri;
    int level = 0, quality = 0;
    AttrsWrapper::Span attributes;         // with what the gems add
    AttrsWrapper::Span attributesAndGems;  // and a line of the gems themselves
};

// What a piece adds to a player of that level, its gems included. Nothing without rows for it.
AttrsWrapper GetAttrsWrapper(const Tables& tables, const LookItem& piece, int playerLevel);

// `myself`: the piece belongs to the player who looks at it. Nothing for a piece that this version
// does not know.
std::optional<LookFacade> ToLookFacade(const Tables& tables, const LookItem& piece, bool myself,
                                       int playerLevel);
