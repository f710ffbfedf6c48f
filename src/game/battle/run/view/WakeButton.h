#pragma once
#include "game/kit/view/UiKit.h"

class Fighters;

// Offers to wake the companion, over the player who stands beside it.
class ReviveButton final : public Component {
public:
    explicit ReviveButton(Object& object);
    void Update() override;

private:
    void PlaceOver(glm::vec3 point);

    UiKit& ui;
    const Fighters& fighters;
    Rect& rect;
};
