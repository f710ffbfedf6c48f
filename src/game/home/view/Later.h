#pragma once
#include "game/kit/view/UiKit.h"

// Stands where the game has nothing to show yet, and says so.
void AddLater(Rect& page, const std::string& picture, const std::string& title);

// The same as a screen of its own.
void ShowLater(App& app, const std::string& picture, const std::string& title);
