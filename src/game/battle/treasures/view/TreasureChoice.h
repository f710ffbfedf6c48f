#pragma once
#include "game/battle/treasures/view/TreasurePanel.h"

// The panel with three treasures of which the player can pick one after a room is cleared.
class TreasureChoice final : public Component {
public:
    explicit TreasureChoice(Object& object) : Component(object) {}
    void Update() override;

private:
    void OpenPanel();
    void ChooseTreasure(const TreasureMeta& treasure, const Rect& card);

    std::vector<std::int32_t> offeredTreasureIds;
    double panelOpensAt = 0;
    WeakRef<TreasurePanel> panel;
};
