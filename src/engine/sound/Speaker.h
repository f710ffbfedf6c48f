#pragma once
#include <cstdint>
#include <vector>

#include "engine/core/App.h"
#include "engine/sound/Mixer.h"

// Plays the mixer's sound on the sound device of the machine. If there is no device, the sound is
// still computed but not used, so that all other code works in the same way.
class Speaker : public Component {
public:
    Speaker(Object& object, Mixer& mixer);
    ~Speaker() override;

    void Update() override;

private:
    void OpenDevice();

    Mixer& mixer;
    std::uint32_t deviceId = 0;
    bool hasBeenOpen = false;
    double lastOpenAttempt = 0;  // Clock::realTime of the last attempt to open the device
    std::vector<float> discardedSamples;
};
