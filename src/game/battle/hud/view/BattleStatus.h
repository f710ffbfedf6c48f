#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/battle/hud/view/Guide.h"
#include "game/battle/run/BattleScene.h"

struct StructUser;

// The display on top of a battle: messages, counters, buttons, and an arrow to targets that are
// off-screen.
class BattleStatus final : public Component {
public:
    explicit BattleStatus(Object& object);
    void Start() override;
    void Update() override;

    void SetToastBattle(const BattleToast& toast);

private:
    struct HudCounter {  // a number with an icon at the top of the screen
        Rect& icon;
        Rect& number;
        Label& text;
    };
    struct CounterValues {
        int treasures = 0, coinCount = 0;
        bool hasCoins = false;  // false in rooms with a boss, where the coins are hidden
        bool operator==(const CounterValues&) const = default;
    };
    HudCounter AddCounter(const char* name, const char* imageName);
    void SetCounter(HudCounter& counter, int count, float& rightEdge);
    void UpdateNumber(const CounterValues& values);
    void SetEquipScore(int score);  // shows the boss's equipment score
    void AddSocialButtons();
    void PlaceSocialButtons();
    void OnCoinDream();  // explains the coins when they are tapped
    void OnTreasure();   // lists the player's treasures
    void OnSettings();
    void OnBackPressed();

    UiKit& ui;
    BattleScene& scene;
    Rect& rect;
    Rect& toastBattle;
    Image& toastImage;
    Label& toastText;
    HudCounter treasure;
    HudCounter coinDream;
    Rect& socialButtons;
    std::optional<bool> areSocialButtonsBelowBossBar;
    std::optional<CounterValues> shownCounterValues;
    const StructUser* bossWithShownScore = nullptr;
    Rect* bossScore = nullptr;  // the equipment score of a boss that copies a player
    TouchLayer layer{app};
};
