#pragma once
#include "forge/sounds/TuneArrangement.h"

// Plays a tune. All parts are first made equally loud and then set to their own levels, so that the
// balance does not depend on how loud the instruments were recorded.
Wave RenderTune(const Tune& tune, const TuneArrangement& arrangement, Sampler& sampler);
