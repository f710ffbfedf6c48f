#include "game/platform/SimulatedHostApp.h"

PushBinding& ProvidePushBinding(App&, SimulatedHostApp& host) { return host; }
