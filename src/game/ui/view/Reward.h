#pragma once
#include "game/ui/view/Alert.h"

// Shows an alert about something that the player has received, with confetti and a sound.
Alert& ShowRewardAlert(App& app, std::string content, std::string title = "");
