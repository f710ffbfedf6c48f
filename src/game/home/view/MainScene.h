#pragma once
#include <array>

#include "game/home/view/Home.h"
#include "game/home/view/HomeIsle.h"
#include "game/home/view/HomeStatus.h"
#include "game/ui/view/Badge.h"

class Store;

// What a signed-in player sees between battles: five pages side by side, with their tabs below and
// the player's dust above. A service of its scene.
class MainScene : public Component {
public:
    enum Tab { StoreTab, MeTab, HomeTab, MessageTab, ProfileTab };  // from the left
    static constexpr int countTabs = 5;

    explicit MainScene(Object& scene);
    void Start() override;
    void OnDestroy() override;

    void SwitchTabbar(Tab tab, bool playSFX);
    void GoToHome() { SwitchTabbar(HomeTab, false); }
    Store& GoToStore();  // for the caller to scroll to what it is about

    void SetHidden(
        bool on);  // by what hides it all, such as an opening chest: then it is not drawn

    HomeIsle& isle;
    Home* home = nullptr;
    HomeStatus* status = nullptr;

private:
    void SetDisplay();
    void SetTabbar();
    void EasterEgg();
    void FollowTeam();
    void Dress();             // the player on the isle
    void UpdateVisibility();  // unless a screen covers it

    const UiKit& ui;
    const Data& data;
    Rect& main;  // without the screens and dialogs over it
    Rect &background, &display, &tabbar;
    std::array<Rect*, countTabs> pages{};
    std::array<Image*, countTabs> tabIcons{};
    std::array<Badge*, countTabs> badges{};
    Tab selected = HomeTab;
    int countTapMe = 0;
    bool isHidden = false;
    StructAvatar shown;  // on the isle
    bool hasNewClothes = false;
};
