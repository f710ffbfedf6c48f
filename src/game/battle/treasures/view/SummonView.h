#pragma once
#include "engine/screen/stage/RunningEffect.h"
#include "game/battle/fighters/Summon.h"

// Shows what a fighter has called up, by the effect of its name.
class SummonView final : public Component {
public:
    explicit SummonView(Object& object);  // which has its Summon already
    void Start() override;
    void LateUpdate() override;

private:
    void Play();

    Summon& summon;
    const std::string effect;
    WeakRef<RunningEffect> running;
};
