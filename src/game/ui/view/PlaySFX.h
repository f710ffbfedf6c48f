#pragma once
#include "engine/core/App.h"

// A sound of the interface: "tap", "confirm", "close", "alert", "toast" or "loading".
void PlaySFX(App& app, std::string_view name);
