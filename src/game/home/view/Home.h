#pragma once
#include "game/battle/setup/RunReward.h"
#include "game/data/Data.h"
#include "game/data/Tables.h"
#include "game/home/view/HomeButton.h"

struct StructDream;

// The middle page of the main scene: what the player has reached, what waits for them, and the way
// into the next battle. The isle lies below it.
class Home : public Component {
public:
    explicit Home(Object& object);
    void Start() override;

    // What a battle has brought shows here when it lands.
    void HoldBackReward(const RunReward& reward);
    void ShowPendingMedals();
    void ShowPendingWins();
    RunReward pendingReward;
    Rect& LevelIcon() { return homeLv->image; }
    Rect& TaskIcon() { return homeTask->image; }
    glm::vec2 MatchButtonPlace() const { return match->ScreenBox().Middle(); }

    void Refresh();

    Rect& scene;  // where a finger turns the player

private:
    void AddProgress();
    void AddOffers();
    void AddEntries();
    void AddMatch();
    void UpdateUnlockedModes();
    void AnimateButtonsIn();
    Rect& AddEntry(const char* name, const char* icon, const char* text, float width);
    void AddHostButton();
    void OpenLevels();
    Task<> AwaitSeen();

    void RefreshLevel();
    void RefreshTask();
    void RefreshGift();
    void BeginDay();
    Task<> FetchRewardLimit();
    std::int64_t Now() const;
    int Medals() const { return data.me->medal.Get() - pendingReward.medal; }
    StructDream Wins() const;

    UiKit& ui;
    Data& data;
    const Tables& tables;
    Rect& page;
    HomeButton *homeLv = nullptr, *homeTask = nullptr, *homeGift = nullptr;
    Rect *buttonGuild = nullptr, *buttonRank = nullptr, *buttonFriendsVs = nullptr;
    Rect *match = nullptr, *offers = nullptr;
};
