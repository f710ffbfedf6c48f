#pragma once
#include <array>

#include "game/battle/run/RunResult.h"
#include "game/data/Data.h"
#include "game/home/view/Home.h"
#include "game/home/view/HomeIsle.h"
#include "game/kit/view/Badge.h"

class Store;

// What a signed-in player sees between battles: five pages side by side, with their tabs below and
// the player's dust above. A service of its scene.
class MainScene : public Component {
public:
    explicit MainScene(Object& scene);
    void Start() override;
    void OnDestroy() override;

    // "Store", "Me", "Home", "Message" or "Profile". Any other name shows no page at all.
    void SwitchTabbar(std::string_view nameTabbar, bool playSFX);
    void GoToHome() { SwitchTabbar("Home", false); }
    Store& GoToStore();  // for the caller to scroll to what it is about

    void Cover(bool on);  // by what hides it all, such as an opening chest: then it is not drawn

    void ShowReward(const RunResult& reward);  // what a battle has brought

    void UpdateStatus();             // after the player's dust has changed
    void SetStarNumber(int number);  // while it counts up

    Badge& BadgeOf(BadgeType type) { return *badges[int(type)]; }
    Rect& StarIcon() { return *status.object.Child("StarDust")->Find<Rect>(); }

    HomeIsle& isle;
    Home* home = nullptr;

private:
    static constexpr int countTabs = 5, middle = 2;

    void SetDisplay();
    void SetTabbar();
    void SetStatus();
    void SetStarAndMoon();
    Rect& AddCounter(const char* name, const char* picture, std::function<void()> alert);
    void AlertStar();
    void AlertMoon();
    void EasterEgg(int index);

    Task<> Arrive();
    void FirstMain();
    void FollowTeam();
    void Reward();
    Task<> MainSceneToVC();
    void CountNews();
    void RegisterAchievements();
    Task<> NewAchievement(int id);
    void Dress();      // the player on the isle
    void ShowBelow();  // unless a screen covers it

    UiKit& ui;
    Data& data;
    Rect& canvas;  // everything of this scene, with the screens and dialogs over it
    Rect& main;
    Rect &background, &display, &tabbar, &status;
    std::array<Rect*, countTabs> pages{};
    std::array<Image*, countTabs> faces{};
    std::array<Badge*, 3> badges{};
    Label *starDustNumber = nullptr, *moonDustNumber = nullptr;
    int selected = -1, countTapMe = 0;
    bool isHidden = false;
    StructAvatar shown;  // on the isle
    bool hasNewClothes = false;
};
