#pragma once
#include "game/welcome/view/WelcomeStep.h"

class WelcomeName : public WelcomeStep {
public:
    explicit WelcomeName(Object& object);
    void Start() override { name.Focus(); }

private:
    void OnButton();
    Task<> Submit(std::string nickname);

    TextField& name;
};
