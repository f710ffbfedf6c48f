#pragma once
#include "forge/sounds/Wave.h"

// Sounds are processed with these functions before they are saved.
void RemoveDcOffset(Wave& wave);    // removes the constant offset and inaudibly low frequencies
void TrimSilenceAtEnd(Wave& wave);  // removes the end, where it is more than 60 dB below the peak
// Fades the sound in at its start and out at its end. `in` and `out` are durations in seconds.
void FadeInAndOut(Wave& wave, double in, double out);
// Cross-fades the last `overlap` seconds with the first.
void MakeSeamlessLoop(Wave& wave, double overlap);
void CompressDynamics(Wave& wave);            // makes quiet parts louder and loud parts quieter
void ApplyGain(Wave& wave, double decibels);  // changes the volume and limits the peaks
