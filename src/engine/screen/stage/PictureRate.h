#pragma once
#include "engine/screen/stage/Stage.h"

// Takes the edges of its object's stage a step down whenever pictures come too slowly to look
// smooth. They stay there: a fight that changes its looks all the time is worse than either.
class AdaptiveQuality final : public Component {
public:
    explicit AdaptiveQuality(Object& object);

    void Count(double now);  // real seconds, at each picture

private:
    Stage& stage;
    double last = 0, sum = 0;
    int count = 0;
};
