#pragma once
#include <filesystem>
#include <map>
#include <string>
#include <vector>

// A piece of music, as defined in a text file. content/sounds/README.md explains the symbols.
struct Tune {
    struct TuneSymbol {          // a note, a chord or a pause
        double start, duration;  // in bars; 0 is the start of the section
        std::string text;
    };

    // The notes that one part (an instrument) plays in one section.
    struct PartNotes {
        std::vector<TuneSymbol> symbols;
        int lengthInBars = 0;  // the notes are repeated if the section is longer than this
        // The name of another part. If set, this part plays the same notes, but `scaleStepsHigher`
        // steps of the scale higher or, with `playsChordToneBelow`, a tone of the chord that is at
        // least a third lower.
        std::string copiedTunePartName;
        int scaleStepsHigher = 0;
        bool playsChordToneBelow = false;
    };

    struct TuneSection {
        int lengthInBars = 0;
        double noteVelocityAtStart = 0.7, noteVelocityAtEnd = 0.7;
        std::vector<TuneSymbol> chords;
        std::map<std::string, PartNotes> notesByPart;  // by InstrumentPart::name
    };

    struct InstrumentPart {
        std::string name;
        std::string instrument;
        // The lowest key of the part's chords. In the part's melodies, the first note of the scale
        // is the lowest tonic (such as C in C major) that is not below this key. The symbols for
        // drums play this key itself.
        int lowestNote = 60;
        double volumeDecibels = 0;        // decibels, compared with the other parts
        double stereoPan = 0;             // position between the speakers: -1 is left, 1 is right
        double reverbMix = 0.25;          // volume of the reverb, 0 to 1
        double noteSoundingFraction = 1;  // fraction of a note's duration for which it sounds
    };

    int tonicPianoKey = 60;  // first note of the scale; 60 is the middle C
    std::vector<int> semitonesOfScale = {0, 2, 4, 5, 7, 9, 11};  // semitones above the tonic
    double beatsPerMinute = 100;
    int beatsPerBar = 4;
    double swingAmount = 0;  // delay of the second half of each beat, as a fraction of half a beat
    double reverbSeconds = 2;
    std::vector<InstrumentPart> instrumentParts;
    std::map<std::string, TuneSection> sections;
    std::vector<std::string> sectionOrder;
    std::string loopSectionName;  // after the last section, the music continues here
    // true: the last note fades away while the loop starts again. false: the end is cross-faded
    // with the start of the loop.
    bool letsLastNoteRing = false;
};

Tune ReadTune(const std::filesystem::path& file);  // throws ContentError
