#pragma once
#include "game/data/Guild.h"
#include "server/Database.h"

// Two players who like each other are friends.
RelationshipType RelationshipOf(Database& file, std::int32_t viewer, std::int32_t other);
bool IsStarred(Database& file, std::int32_t viewer, std::int32_t other);
