#pragma once
#include "game/battle/run/RunResult.h"
#include "game/kit/view/UiKit.h"

class MainScene;

// What a battle has brought flies from the match button to where the player keeps it: dust to its
// counter, medals and wins to their bars. It counts when it arrives, or when the player leaves home
// before.
class RewardVFX : public Component {
public:
    RewardVFX(Object& object, MainScene& scene, const RunResult& reward);
    void Start() override;
    void OnDestroy() override;

private:
    struct Flight {
        const char* picture;
        int count;
        Rect& goal;
        std::function<void()> arrive;
    };
    Task<> Show();
    void Fly(const Flight& flight);
    void AddParticle(const Flight& flight, int index, int particles);
    void CountStars();

    const UiKit& ui;
    MainScene& scene;
    Rect& rect;
    RunResult left;  // not credited yet
};
