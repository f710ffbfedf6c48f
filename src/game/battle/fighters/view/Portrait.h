#pragma once
#include "engine/screen/canvas/Image.h"
#include "game/battle/fighters/view/PortraitStage.h"

// A player's figure in a rectangle that has its size. A finger turns it.
class RotatablePortrait : public Component {
public:
    explicit RotatablePortrait(Object& object);
    void LateUpdate() override;

    void Show(const StructUser& user);  // in the looks that they wear now
    void AddDragArea(Rect& area);       // a finger anywhere in it turns the figure, too

private:
    PortraitStage& stage;
};
