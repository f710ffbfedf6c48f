#pragma once
#include <memory>

#include "engine/screen/Surface.h"
#include "engine/screen/canvas/Canvas.h"

// What the screen shows now, as a picture that stays when all that made it has ended.
std::unique_ptr<RenderTarget> CaptureScreen(App& app);

// Lays it over everything and lets it melt away. Touches go through it.
void FadeOutOverlay(App& app, std::unique_ptr<RenderTarget> picture, double seconds);
