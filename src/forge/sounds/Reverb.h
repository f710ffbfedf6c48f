#pragma once
#include "forge/sounds/Wave.h"

// Returns the reverberation of a sound in a room where sounds fade away within `seconds`. The
// original sound is not included. The result is as long as `input`, so append silence to it first.
Wave ComputeReverb(const Samples& input, double seconds);
