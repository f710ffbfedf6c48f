#pragma once
#include "engine/records/Enum.h"

// How a run has ended for one of its players. Who left it before the last room has lost, whatever
// became of the other.
ENUM(RunEnd, Lost, LostInLastRoom, Won)

constexpr int starForLastRoom = 6;  // for who has lost there; a season card doubles it
