#pragma once
#include "forge/sounds/Wave.h"

// Returns the reverberation of a sound in a room where sounds fade away within `seconds`. The
// original sound is not included.
Wave ComputeReverb(const Samples& input, double seconds);
