#pragma once
#include <memory>

#include "engine/screen/RenderTarget.h"
#include "engine/screen/canvas/Canvas.h"

// Draws the current screen into an image, which remains when the elements on the screen are
// destroyed.
std::unique_ptr<RenderTarget> CaptureScreen(App& app);

// Shows the image over everything that is on the screen now, and fades it out. Touches pass through
// it.
void FadeOutCapture(App& app, std::unique_ptr<RenderTarget> picture, double seconds);
