#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/battle/hud/view/Guide.h"
#include "game/battle/run/BattleScene.h"

struct StructUser;

// The display on top of a battle: messages, counters for treasures and coins, the settings button,
// buttons to communicate with the companion, and an arrow to targets that are off-screen.
class BattleStatus final : public Component {
public:
    explicit BattleStatus(Object& object);  // counters and buttons at the top of the screen
    void Start() override;
    void Update() override;

    void SetToastBattle(const BattleToast& toast);  // text at the top of the screen

private:
    struct HudCounter {  // a number with an icon at the top of the screen
        Rect& icon;
        Rect& number;  // the area in which `text` shows the number
        Label& text;
    };
    struct CounterValues {
        int treasures = 0, coinCount = 0;  // the numbers that the counters show
        bool hasCoins = false;             // false in rooms with a boss, where the coins are hidden
        bool operator==(const CounterValues&) const = default;
    };
    HudCounter AddCounter(const char* name, const char* imageName);  // treasures or coins
    void SetCounter(HudCounter& counter, int count, float& rightEdge);
    void UpdateNumber(const CounterValues& values);  // shows the numbers of treasures and coins
    void SetEquipScore(int score);                   // shows the boss's equipment score
    void AddSocialButtons();                         // buttons for emojis, toys and chat
    void PlaceSocialButtons();
    void OnCoinDream();  // explains the coins when they are tapped
    void OnTreasure();   // lists the player's treasures
    void OnSettings();
    void OnBackPressed();

    UiKit& ui;
    BattleScene& scene;
    Rect& rect;
    Rect& toastBattle;  // box with a text at the top of the screen
    Image& toastImage;
    Label& toastText;
    HudCounter treasure;   // shows the number of treasures
    HudCounter coinDream;  // shows the number of coins
    Rect& socialButtons;   // contains the buttons for emojis, toys and chat
    std::optional<bool> areSocialButtonsBelowBossBar;
    std::optional<CounterValues> shownCounterValues;
    const StructUser* bossWithShownScore = nullptr;  // the boss whose equipment score is shown
    TouchLayer layer{app};
};
