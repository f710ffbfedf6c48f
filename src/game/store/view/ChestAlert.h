#pragma once
#include "game/ui/view/Alert.h"

// Speaks of moon chests, and leads to the store, where they open.
Alert& ShowChestAlert(App& app, std::string content);
