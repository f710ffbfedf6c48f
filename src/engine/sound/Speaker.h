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
    void Open();

    Mixer& mixer;
    std::uint32_t device = 0;
    bool wasOpen = false;
    double lastAttempt = 0;  // Clock::realTime of the last attempt to open the device
    std::vector<float> unheard;
};
