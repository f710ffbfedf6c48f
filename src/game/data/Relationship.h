#pragma once
#include "engine/records/Enum.h"

// Which of two players likes the other, as seen by the player who sent the request.
ENUM(RelationshipType, SELF = -1, NONE, MELIKE, LIKEME, FRIEND)
