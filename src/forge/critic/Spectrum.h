#pragma once
#include <cstddef>
#include <vector>

#include "forge/sounds/Wave.h"

// Returns how strong each frequency is in the `size` samples around the sample `centre`. Entry k of
// the result belongs to k * sampleRate / size hertz. `size` must be a power of two.
std::vector<float> ComputeSpectrum(const Samples& samples, std::size_t centre, std::size_t size);

// Returns the geometric mean of the frequencies in a sound, in hertz and weighted by power. The
// higher it is, the brighter the sound seems.
double ComputeSpectralCentroid(const Samples& samples);
