#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/battle/run/view/RunSummary.h"
#include "game/ui/view/UiKit.h"

class BattleData;
struct StructUser;

// The result screen of a battle: the reward and the other players.
class Result final : public Component {
public:
    Result(Object& object, const RunSummary& runSummary);
    void Update() override;

private:
    enum class PlayerCount { None, One, Two };
    PlayerCount WillShowPlayers() const;
    bool WillShowDoubleWinButton() const;

    void AddResultEmoji();
    void AddRewardLabels();
    void SetStarAndMedal();
    void AddCompanionOrBoss(const StructUser& user);
    void AddCompanionAndBoss(const StructUser& companion, const StructUser& boss);
    void AddPlayerRow(Rect& card, const StructUser& user, const char* role, float top);
    void AddPlayerImage(Rect& block, const StructUser& user, float size, float top);
    void AddResultButtons(float top);
    void DoubleRewards();
    void ShowAll();
    void Transfer();  // leaves the battle and returns to the home screen

    UiKit& ui;
    BattleData& battle;
    const RunSummary& runSummary;
    Rect& holder;
    Label* starDustLabel = nullptr;
    Label* medal = nullptr;
    Rect* moon = nullptr;       // decoration after a win
    Rect* btnHolder = nullptr;  // button that leads to the home screen
    Rect* btnDoubleWinHolder = nullptr;
    float resultButtonTop = 0;
    std::vector<Rect*> animatedElements;  // in the order in which they appear
    TouchLayer layer{app};
    bool isButtonClicked = false;  // the button that leads to the home screen
};
