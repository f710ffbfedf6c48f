#pragma once
#include "engine/screen/3d/Stage.h"

// Reduces the antialiasing of its object's stage by one step whenever the frame rate is too low to
// look smooth. It is never increased again, so that the picture does not change back and forth.
class AdaptiveQuality final : public Component {
public:
    explicit AdaptiveQuality(Object& object);

    void CountFrame(double now);  // `now`: real time in seconds

private:
    Stage& stage;
    double lastFrameTime = 0;  // real time in seconds
    // Since the last check of the frame rate.
    double totalFrameSeconds = 0;
    int measuredFrameCount = 0;
};
