#pragma once
#include "game/data/Guild.h"
#include "server/SaveFile.h"

// Two players who like each other are friends.
RelationshipType RelationshipOf(SaveFile& file, std::int32_t viewer, std::int32_t other);
bool IsStarred(SaveFile& file, std::int32_t viewer, std::int32_t other);
