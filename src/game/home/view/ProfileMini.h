#pragma once
#include "game/ui/view/UiKit.h"

struct BattleDataStruct;

// The part of the loading screen that shows the companion and the map of the next battle. If the
// battle has not started after a while, an alert offers to return to the home screen.
class ProfileMini : public Component {
public:
    ProfileMini(Object& object, const BattleDataStruct& battle, std::function<void()> returnHome);
    void Update() override;

private:
    void AddCompanionCard(const struct StructUser& user);
    void ShowPlayerFigures(const StructUser& me, const StructUser* other);
    void AddMapCard(int map, int levelMap);
    Rect& AddCard(const char* name, float height, float y, const char* title);
    void AddLevelTag(Rect& block, float x, float y, int level);

    static constexpr double timeout = 30;  // seconds of loading until an alert offers to quit
    const UiKit& ui;
    Rect& rect;
    const std::function<void()> returnHome;
    const double timeEnterLoadScene;
    bool wasServerTimeOut = false;  // whether the alert about the long loading time was shown
};
