#pragma once
#include <span>

class Object;

// The screens of a new player's first steps, in their order. Each calls for the next one.
struct WelcomeStep {
    const char* name;
    void (*add)(Object& object);
    bool hidesIsle = false;
    float isleAbove = -0.42f;  // clear of the step's card
};
std::span<const WelcomeStep> WelcomeSteps();
