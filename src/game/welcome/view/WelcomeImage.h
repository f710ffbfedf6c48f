#pragma once
#include "game/welcome/view/WelcomeStep.h"

class WelcomeImage : public WelcomeStep {
public:
    explicit WelcomeImage(Object& object);

private:
    Task<> Submit();
};
