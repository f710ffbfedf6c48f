#pragma once
#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/fighters/Summon.h"

// Plays the visual effect and the sounds of a summon.
class SummonView final : public Component {
public:
    explicit SummonView(Object& object);  // `object` must already have a Summon
    void Start() override;
    void LateUpdate() override;

private:
    void StartSummonEffect();

    Summon& summon;
    const std::string effectName;
    WeakRef<RunningEffect> summonEffect;
};
