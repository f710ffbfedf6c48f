#pragma once
#include "game/ui/Scenes.h"
#include "game/ui/view/UiKit.h"

class AssetGroups;
class Data;

// The loading screen between two scenes, with the logo and a progress bar. When the app starts, it
// also shows the required notices, loads the shared assets and starts the game's services. It then
// decides which scene comes next: the sign-in if no player is signed in, the remaining first steps
// for a new player, and otherwise the main scene.
class LoadScene : public Component {
public:
    // `prepareGame` is called once, when the app starts. If it throws, it is called again when the
    // player taps "retry".
    LoadScene(Object& scene, std::function<void()> prepareGame);
    void Start() override;

private:
    Task<> StartAsync();  // prepares the game if necessary, then calls LoadClient
    Task<> LoadClient();  // loads the account and the assets of the next scene, then opens it
    Task<> LoadAccount();
    void PrepareNewPlayer(Data& data);
    Task<> LoadAssets(LoadType target);
    Task<> OpenAssets(std::function<void(AssetGroups&)> open);
    // returns true if the player must not play, and opens an alert that says why
    bool AlertIfAccountBlocked();

    void ShowCompanion();  // shows the player and their companion before a battle
    void SetupUI();
    void ShowDownload(float progress);  // moves the progress bar while browsers download assets
    void AddFillAmount(float amount);

    const std::function<void()> prepareGame;
    UiKit& ui;
    Rect& canvas;
    Rect* progressCurrent = nullptr;
    const float widthProgress;
    float fillAmount = 0;  // loading progress from 0 to 1
    // When the app starts, signed-in players see the loading screen at least until
    // `Clock::realTime` reaches this time.
    double legalNoticeEndTime = 0;
    Loop::TweenId progressTween = 0;
    std::optional<Task<>> sharedAssets;  // when the app starts: opens what all scenes need
};
