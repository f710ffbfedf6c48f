#include "engine/core/ShippingBuild.h"

// Add nothing else to this file: the tests in tests/apps/release define their own IsShippingBuild,
// so they must not be linked with this file.
bool IsShippingBuild() { return FOR_PLAYERS; }
