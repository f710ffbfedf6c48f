#pragma once
#include "game/welcome/view/WelcomeStep.h"

class WelcomeChangeLook : public WelcomeStep {
public:
    explicit WelcomeChangeLook(Object& object);

private:
    Task<> Submit();

    StructAvatar avatar;
};
