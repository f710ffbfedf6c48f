#pragma once
#include <cmath>
#include <cstddef>
#include <vector>

#include "engine/sound/SampleRate.h"

using Samples = std::vector<float>;  // the audio samples of one channel
using Wave = std::vector<Samples>;   // the samples of all channels

inline std::size_t SampleCount(double seconds) {
    return std::size_t(std::lround(seconds * sampleRate));
}
inline double DecibelsToGain(double decibels) { return std::pow(10, decibels / 20); }

// Adds the samples of `source` to those of `target`, from the index `start` on. Extends `target` if
// it is too short.
inline void AddSamples(Samples& target, const Samples& source, std::size_t start = 0,
                       double gain = 1) {
    if (target.size() < start + source.size()) target.resize(start + source.size());
    for (std::size_t i = 0; i < source.size(); ++i) target[start + i] += float(gain * source[i]);
}
