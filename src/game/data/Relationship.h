#pragma once
#include "engine/records/Enum.h"

// Which of two players likes the other, as one of them ("me") sees it. FRIEND: both do.
ENUM(RelationshipType, SELF = -1, NONE, MELIKE, LIKEME, FRIEND)
