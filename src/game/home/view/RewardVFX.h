#pragma once
#include "game/battle/setup/RunReward.h"
#include "game/ui/view/UiKit.h"

class MainScene;

// The animation of a battle's reward. Particles fly from the match button to the counter for star
// dust and to the buttons for level and wins, which show the new values when the particles arrive.
// With `isAlreadyShown` they show the new values from the start.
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
