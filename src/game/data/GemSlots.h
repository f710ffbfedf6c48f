#pragma once
#include "game/data/StructUserRaw.h"

// What client and game server do alike when a player puts gems into a piece of equipment. They
// count in hundredths of a gem, and a place with 0 is empty.

inline constexpr int unitsPerGem = 100;

void AddCountByScheme(std::vector<GemItem>& gems, std::int32_t gemId, int scheme, int count);

void AddGem(std::vector<std::int32_t>& places, std::int32_t gemId);  // to the first empty place
void ReplaceGem(std::vector<std::int32_t>& places, int place, std::int32_t gemId);
void RemoveGem(std::vector<std::int32_t>& places, int place);  // those behind it move up
