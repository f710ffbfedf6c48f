#pragma once
#include "game/kit/view/Alert.h"

// Speaks of moon chests, and leads to the store, where they open. `leave` closes what lies below
// it.
Alert& ShowChestAlert(App& app, std::string content, std::function<void()> leave);
