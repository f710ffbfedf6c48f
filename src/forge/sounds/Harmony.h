#pragma once
#include <string>

#include "forge/sounds/Arrangement.h"

// "3", "#4", "b7''" stand for a step of the scale and its octave. Gives the semitones above the
// tonic; `read` becomes the number of characters that belong to the step.
int ReadStep(const Tune& tune, const std::string& sign, std::size_t& read, int higher = 0);

// The tones of a chord's sign: a step of the scale with its own third and fifth, and what follows
// it: 7 9 6 add a tone, s2 s4 replace the third, M m d7 M7 m7 o o7 + leave the scale, /3 sets the
// bass. Without a place in time.
Arrangement::Harmony ParseChord(const Tune& tune, const std::string& sign);

// The lowest key from `lowest` up that bears the name of `key`.
int KeyFrom(int lowest, int key);

// The inversion that moves least from the chord before and stays near `from`.
std::vector<int> ChooseVoicing(const Arrangement::Harmony& harmony, int from,
                               const std::vector<int>& before);
