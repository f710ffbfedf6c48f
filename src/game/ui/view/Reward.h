#pragma once
#include "game/ui/view/Alert.h"

// An alert that tells what the player has won, with a small feast: stars and paper fly, and it
// rings.
Alert& ShowRewardAlert(App& app, std::string content, std::string title = "");
