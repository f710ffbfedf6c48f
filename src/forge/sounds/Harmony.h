#pragma once
#include <string>

#include "forge/sounds/TuneArrangement.h"

// Reads a step of the scale, such as "3", "#4" or "b7''", at the start of `symbol`. Each ' raises
// it by an octave, each comma lowers it by one. Returns how many semitones it is above the tonic,
// and stores the number of characters that were read in `parsedLength`. `scaleStepsHigher` is added
// to the step: 2 turns "3" into "5".
int ParseScaleStep(const Tune& tune, const std::string& symbol, std::size_t& parsedLength,
                   int scaleStepsHigher = 0);

// Reads the symbol of a chord: a step of the scale, which is the root, followed by a modifier.
// - No modifier: the third and fifth above the root are added.
// - 7, 9 and 6 add one more tone; s2 and s4 replace the third.
// - M, m, d7, M7, m7, o, o7 and + are chords that do not depend on the scale.
// - If the root has a # or b, the chord is always major, whatever the modifier.
// The bass plays the root. With "/3" at the end, it plays step 3 of the scale instead. The start
// and duration of the result are 0.
TuneArrangement::TimedChord ParseChord(const Tune& tune, const std::string& symbol);

// Returns the same note as `pianoKey` in another octave: the lowest one that is not below `lowest`.
int TransposeToOctaveAbove(int lowest, int pianoKey);

// Returns the keys of a chord, arranged so that they are close to those of the previous chord and
// to `lowestNote`.
std::vector<int> ChooseChordKeys(const TuneArrangement::TimedChord& timedChord, int lowestNote,
                                 const std::vector<int>& previousKeys);
