#pragma once
#include "game/ui/Scenes.h"
#include "game/ui/view/UiKit.h"

// The transit scene: logo and load bar while the next scene is made ready. At the first start of
// the process also the notice about playing in measure, the shared assets, and what the game brings
// along of its own. It decides where a start leads: to the sign-in without a player, else to where
// the game server says that their account stands.
class LoadScene : public Component {
public:
    // `prepare` is called once, at the first start; again when it throws and the player says so.
    LoadScene(Object& scene, std::function<void()> prepare);
    void Start() override;

    // Its picture stays above the next scene, which gets ready below it, until that stands, the
    // player has had time to read what is on the picture, and the scene calls this.
    static void DestroyCanvas(App& app);
    static void FadeCanvas(App& app);  // the same, but softly
    static bool CanClose(const App& app);
    // Where players see what opens now: that picture while it is there, though the next scene may
    // have come already.
    static Rect& TopCanvas(App& app);

private:
    Task<> StartAsync();
    Task<> LoadClient();
    Task<> LoadMe();
    void WelcomeNewcomer(Data& data);
    Task<> LoadAssets(LoadType target);
    bool AlertIfBlocked();  // by an alert that leads out of the game

    void ShowCompanion();
    void SetupUI(bool isProgressOnBottom);
    void AddFillAmount(float amount);

    const std::function<void()> prepare;
    UiKit& ui;
    Rect& canvas;
    Rect* progressCurrent = nullptr;
    const float widthProgress;
    float fillAmount = 0;
    double noticeEnd = 0;  // of the first start's, in real time
    Loop::TweenId progressTween = 0;
};
