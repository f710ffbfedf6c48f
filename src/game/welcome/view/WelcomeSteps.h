#pragma once
#include <span>

class Object;

// A screen of the new player's first steps. GetWelcomeSteps() returns them in order. Each screen
// starts the next one by calling WelcomeScene::NextStep().
struct WelcomeStep {
    const char* name;
    void (*addStepScreen)(Object& object);
    bool hidesHomeIsle = false;
    // HomeIsle::isleVerticalOffset during this step: moves the isle down, so that the card does
    // not hide it
    float homeIsleOffset = -0.42f;
};
std::span<const WelcomeStep> GetWelcomeSteps();
