#pragma once
#include <array>

#include "game/data/StructAvatar.h"
#include "game/home/view/Home.h"
#include "game/home/view/HomeIsle.h"
#include "game/home/view/HomeStatus.h"
#include "game/ui/view/Badge.h"

class Store;

// The scene that signed-in players see between battles: five pages side by side, the tabs below
// them, and a status bar above. A service of its scene.
class MainScene : public Component {
public:
    // The pages from left to right. MeTab is the page with the player's equipment.
    enum Tab { StoreTab, MeTab, HomeTab, MessageTab, ProfileTab };
    static constexpr int tabCount = 5;

    explicit MainScene(Object& scene);
    void Start() override;
    void OnDestroy() override;

    void SwitchTabbar(Tab tab, bool playSFX);
    void GoToHome() { SwitchTabbar(HomeTab, false); }
    Store& GoToStore();           // returns the store page, so that the caller can scroll it
    void AdaptToNewWindowSize();  // opens the scene again, with the same page

    HomeIsle& isle;
    Home* home = nullptr;
    HomeStatus* status = nullptr;

private:
    friend void HideMainScene(App& app, bool isSceneHidden);
    void SetDisplay();  // creates the pages
    void SetTabbar();   // creates the tabs
    void EasterEgg();   // opens a hidden alert after five taps on the profile tab
    void ReactToTeamChanges();
    void UpdatePlayerFigure();
    void UpdateVisibility();

    const UiKit& ui;
    const Data& data;
    Rect& main;  // contains the pages, the tabs and the status bar, but not the isle behind them
    Rect &background, &tabPagesRow, &tabbar;
    std::array<Rect*, tabCount> pages{};
    std::array<Image*, tabCount> tabIcons{};
    std::array<Badge*, tabCount> tabBadges{};
    Tab selectedTab = HomeTab;
    int countTapMe = 0;  // successive taps on the profile tab
    bool isSceneHidden = false;
    StructAvatar shownAvatar;
    bool hasNewEquipment = false;
};
