#pragma once
#include "engine/core/App.h"

// Plays a sound of the user interface, such as "tap", "confirm", "close", "alert" or "toast".
void PlaySFX(App& app, std::string_view name);
