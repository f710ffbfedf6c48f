#pragma once
#include "game/kit/view/UiKit.h"
#include "game/start/Scenes.h"

// The transit scene: logo and load bar while the next scene is made ready. At the first start of
// the process also the notice about playing in measure, and the shared assets.
class LoadScene : public Component {
public:
    explicit LoadScene(Object& scene);
    void Start() override;

    // Its picture stays above the next scene until that stands and calls this.
    static void DestroyCanvas(App& app);

private:
    Task<> StartAsync();
    Task<> LoadClient();

    void SetupUI(bool isProgressOnBottom);
    void Advice();
    void AddFillAmount(float amount);

    UiKit& ui;
    Rect& canvas;
    Rect* progressCurrent = nullptr;
    const float widthProgress;
    float fillAmount = 0;
    Loop::TweenId filling = 0;
};
