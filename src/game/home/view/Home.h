#pragma once
#include "game/data/Data.h"
#include "game/data/Tables.h"
#include "game/home/view/HomeButton.h"

// The middle page of the main scene: what the player has reached, what waits for them, and the way
// into the next battle. The isle lies below it.
class Home : public Component {
public:
    explicit Home(Object& object);
    void Start() override;

    // Credits what a battle has brought, and shows it.
    void AddMedals(int medals);
    void AddWins(int wins, int points);
    Rect& LevelIcon() { return homeLv->image; }
    Rect& TaskIcon() { return homeTask->image; }
    glm::vec2 MatchButtonPlace() const { return match->OnScreen().Middle(); }

    void Refresh();

    Rect& scene;  // where a finger turns the player

private:
    void AddProgress();
    void AddOffers();
    void AddEntries();
    void AddMatch();
    void ShowGates();
    void PopUp();
    Rect& AddEntry(const char* name, const char* icon, const char* text, float width);
    void AddHostButton();
    void OpenLevels();
    Task<> AwaitSeen();

    void RefreshLevel();
    void RefreshTask();
    void RefreshGift();
    void BeginDay();
    Task<> AskLimit();
    std::int64_t Now() const;

    UiKit& ui;
    Data& data;
    const Tables& tables;
    Rect& page;
    HomeButton *homeLv = nullptr, *homeTask = nullptr, *homeGift = nullptr;
    Rect *buttonGuild = nullptr, *buttonRank = nullptr, *buttonFriendsVs = nullptr;
    Rect *match = nullptr, *offers = nullptr;
    bool isCountingUp = false;  // its animation shows the new wins
};
