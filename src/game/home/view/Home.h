#pragma once
#include "game/battle/setup/RunReward.h"
#include "game/data/Data.h"
#include "game/data/Tables.h"
#include "game/home/view/HomeButton.h"

struct StructDream;

// The middle page of the main scene. It shows the player's progress, offers, game modes and the
// match button. The 3D isle is visible behind it.
class Home : public Component {
public:
    explicit Home(Object& object);
    void Start() override;

    // The account already contains the reward of the last battle. This page shows the old values
    // until the animation of the reward has reached its buttons.
    void DelayRewardDisplay(const RunReward& reward);
    void ShowMedalsOfLastBattle();
    void ShowWinsOfLastBattle();  // adds the last battle's progress towards a chest
    RunReward pendingReward;      // part of the last battle's reward that is not shown yet
    Rect& GetLevelButtonIcon() { return homeLv->image; }
    Rect& GetWinsButtonIcon() { return homeTask->image; }
    glm::vec2 MatchButtonPosition() const { return matchButton->GetScreenBox().Middle(); }

    void UpdateHomeButtons();

    Rect& dragArea;  // dragging in this area rotates the player's figure

private:
    void AddLevelWinsAndGiftButtons();
    void AddOfferStrip();
    void AddGameModeButtons();
    void AddMatchButton();
    void ShowUnlockedGameModes();
    void AnimateButtonsIn();
    Rect& AddGameModeButton(const char* name, const char* icon, const char* text, float width);
    void AddTestBattleButton();
    void OpenLevelScreenFromHome();
    Task<> WaitUntilNewLevelWasSeen();

    void UpdateLevelButton();
    void UpdateWinsButton();
    void UpdateGiftButton();
    void OnNewDay();
    Task<> FetchBattleRewardLimit();
    std::int64_t Now() const;
    int GetShownMedals() const;
    StructDream GetShownWinCounters() const;

    UiKit& ui;
    Data& data;
    const Tables& tables;
    Rect& page;
    HomeButton* homeLv = nullptr;    // the player's level
    HomeButton* homeTask = nullptr;  // wins, which the player exchanges for chests
    HomeButton* homeGift = nullptr;  // daily gifts
    Rect *buttonGuild = nullptr, *buttonRank = nullptr, *buttonSnowballFight = nullptr;
    Rect *matchButton = nullptr, *offerStrip = nullptr;
};
