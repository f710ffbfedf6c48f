#pragma once
#include <filesystem>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "forge/sounds/Wave.h"

// Plays recorded instruments. A text file lists them: their name, the sound font that contains
// them, and their bank and program in it.
class Sampler {
public:
    struct Note {
        double start = 0, duration = 0;  // seconds
        int pianoKey = 60;               // 60 is the middle C
        double velocity = 0.7;           // how hard the key is pressed, 0 to 1
    };

    explicit Sampler(const std::filesystem::path& instruments);
    ~Sampler();

    bool HasInstrument(const std::string& instrument) const {
        return instruments.contains(instrument);
    }
    Wave PlayNotes(const std::string& instrument, const std::vector<Note>& notes, double seconds);

private:
    struct SampledInstrument {
        std::string font;  // name of a sound font (recorded instruments): "music" or "noises"
        int midiBank = 0, midiProgram = 0;
        int semitoneShift = 0;
        int drumPianoKey = -1;  // the key of this instrument in a drum kit; -1 if it is no drum
    };
    struct MidiEvent {
        std::size_t sampleIndex;  // time of the event, counted in audio samples
        int pianoKey, velocity;   // a velocity of 0 releases the key
    };
    struct SoundFont;

    static std::vector<MidiEvent> CreateMidiEvents(const SampledInstrument& instrument,
                                                   const std::vector<Note>& notes);
    SoundFont& OpenSoundFont(const std::string& font);

    std::map<std::string, SampledInstrument> instruments;
    std::map<std::string, std::unique_ptr<SoundFont>> soundFonts;
};
