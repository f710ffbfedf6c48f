#pragma once
#include "engine/screen/stage/Stage.h"
#include "engine/screen/stage/Zone.h"

class Enemy;
struct Area;

// The ground that an enemy is about to hurt, from the first frame of its wind-up. It is full when
// the blow falls.
class StrikeMarks final : public OnStage {
public:
    StrikeMarks(Object& object, const Enemy& enemy) : OnStage(object), enemy(enemy) {}
    void Show(StageFrame& frame) override;

private:
    void ShowRush(StageFrame& frame) const;
    void ShowBlow(StageFrame& frame) const;

    const Enemy& enemy;
};
