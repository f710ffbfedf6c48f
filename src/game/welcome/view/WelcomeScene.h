#pragma once
#include "engine/core/Task.h"
#include "game/home/view/HomeIsle.h"
#include "game/ui/view/UiKit.h"

// A new player's first steps: real name, nickname, look and photo, each a screen of its own. The
// game server knows how far they have come, so who left goes on where they were. Behind it all they
// stand on their isle already.
class WelcomeScene : public Component {
public:
    explicit WelcomeScene(Object& scene);
    void Start() override;

    void NextStep();  // or the first dream, after the last

private:
    Task<> StartSteps();
    Task<> StartFirstDream();
    void Slide(Rect& step, float from, float to);

    UiKit& ui;
    HomeIsle& isle;
    Rect& canvas;
    int currentStep;
    WeakRef<Rect> shown;
};
