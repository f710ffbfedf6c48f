#pragma once
#include "game/ui/view/Alert.h"

// Tells the player about new moon chests. The button leads to the store, where the player can open
// them.
Alert& ShowChestAlert(App& app, std::string content);
