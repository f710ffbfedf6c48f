#pragma once
#include "game/data/Relationship.h"
#include "server/Database.h"

// Returns who of the two players has liked the other. If both have, they are friends.
RelationshipType RelationshipOf(Database& database, std::int32_t viewer, std::int32_t other);
bool IsStarredFriend(Database& database, std::int32_t viewer, std::int32_t other);
