#pragma once
#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/fighters/Summon.h"

// Shows a summon with the effect of the same name.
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
