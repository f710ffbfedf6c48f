#pragma once
#include "engine/screen/3d/Stage.h"

// Reduces the antialiasing of its object's stage by one step whenever the frame rate is too low to
// look smooth. It is never increased again: a picture that changes its look during a fight would be
// worse than either setting.
class AdaptiveQuality final : public Component {
public:
    explicit AdaptiveQuality(Object& object);

    void CountFrame(double now);  // called for each frame; `now` is the real time in seconds

private:
    Stage& stage;                  // the 3D scene whose antialiasing is reduced
    double lastFrameTime = 0;      // real time of the last frame in seconds
    double totalFrameSeconds = 0;  // duration of all frames since the last check of the frame rate
    int measuredFrameCount = 0;    // number of frames since the last check of the frame rate
};
