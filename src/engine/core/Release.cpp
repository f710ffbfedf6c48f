#include "engine/core/Release.h"

// Nothing else belongs here: the tests of players' builds put their own in this file's place.
bool IsForPlayers() { return FOR_PLAYERS; }
