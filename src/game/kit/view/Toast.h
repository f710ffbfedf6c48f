#pragma once
#include "game/kit/view/UiKit.h"

// A short message near the top of the screen, which goes by itself. Between scenes there is nowhere
// to show it.
void Toast(App& app, const std::string& content);
