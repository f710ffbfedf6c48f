#pragma once
#include "forge/sounds/Wave.h"

// Loudness is how loud a sound seems to the human ear when it is played on two loudspeakers. It is
// measured in decibels as defined by the broadcasting standard ITU-R BS.1770: 0 is about the
// maximum, -18 is comfortable.

// Returns the loudness of the loudest 0.2 seconds. Suits short sounds.
double GetPeakLoudness(const Wave& wave);
double GetMeanLoudness(const Wave& wave);  // suits music: ignores pauses and soft passages

// Returns the sound as the small speaker of a phone plays it: with hardly anything below 450 Hz.
Wave SimulatePhoneSpeaker(Wave wave);

// Returns the loudness in windows of this length. Each window starts a quarter of the length after
// the previous one.
std::vector<double> MeasureLoudness(const Wave& wave, double windowSeconds);
