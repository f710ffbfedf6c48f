#pragma once
#include "game/kit/view/UiKit.h"

struct TreasureMeta;

// Over a cleared room, the three treasures of which the player can pick one. It closes once one is
// on its way, and opens again should the server refuse it.
class TreasureChoice final : public Component {
public:
    explicit TreasureChoice(Object& object);
    void Update() override;

private:
    void Open(const std::vector<std::int32_t>& offer);
    void AddRow(Rect& list, int row, const TreasureMeta& treasure);
    void Pick(std::int32_t id);

    const UiKit& ui;
    double opensAt = 0;  // 0: nothing is offered
    Ref<Rect> panel;
};
