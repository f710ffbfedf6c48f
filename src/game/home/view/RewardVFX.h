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
    struct ParticleGroup {
        const char* imageName;
        int count;
        const Rect& target;
        std::function<void()> onParticlesArrived;
    };
    Task<> Show();
    void EmitParticles(const ParticleGroup& flight);
    void AddParticle(const ParticleGroup& flight, int index, int particles);
    void AnimateStarCounter();

    const UiKit& ui;
    MainScene& scene;
    Rect& rect;
    const RunReward reward;
};

void ShowReward(MainScene& scene, const RunReward& reward, bool isAlreadyShown = false);
