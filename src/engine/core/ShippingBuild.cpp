#include "engine/core/ShippingBuild.h"

// Add nothing else to this file: the tests of builds for players replace it by their own version.
bool IsShippingBuild() { return FOR_PLAYERS; }
