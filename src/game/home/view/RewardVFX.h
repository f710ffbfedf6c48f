#pragma once
#include "game/battle/setup/RunReward.h"
#include "game/ui/view/UiKit.h"

class MainScene;

// What a battle has brought flies from the match button to where the player keeps it: dust to its
// counter, medals and wins to their bars. These show it when it arrives, unless they do already;
// the account has it.
class RewardVFX : public Component {
public:
    RewardVFX(Object& object, MainScene& scene, const RunReward& reward, bool isAlreadyShown);
    void Start() override;

private:
    struct Flight {
        const char* picture;
        int count;
        const Rect& goal;
        std::function<void()> arrive;
    };
    Task<> Show();
    void Fly(const Flight& flight);
    void AddParticle(const Flight& flight, int index, int particles);
    void CountStars();

    const UiKit& ui;
    MainScene& scene;
    Rect& rect;
    const RunReward reward;
};

void ShowReward(MainScene& home, const RunReward& reward, bool isSeen = false);
