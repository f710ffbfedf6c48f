#pragma once
#include "engine/core/Task.h"
#include "game/home/view/HomeIsle.h"
#include "game/ui/view/UiKit.h"

// The first steps of a new player, such as choosing a nickname, each on its own screen. The game
// server stores how many steps are finished, so players who close the game go on at the same step.
class WelcomeScene : public Component {
public:
    explicit WelcomeScene(Object& scene);
    void Start() override;

    void NextStep();  // after the last step, it starts the tutorial battle instead

private:
    Task<> StartWelcomeSteps();
    Task<> StartTutorialBattle();
    void SlideWelcomeStep(Rect& step, float from, float to);

    UiKit& ui;
    HomeIsle& isle;  // 3D background with the player on a floating island
    Rect& canvas;
    int currentStep;  // index of the step that NextStep shows when it is called next
    WeakRef<Rect> currentStepScreen;
};
