#pragma once
#include "game/ui/view/UiKit.h"

class Fighters;

class ReviveButton final : public Component {
public:
    explicit ReviveButton(Object& object);
    void Update() override;

private:
    void MoveButtonAbove(glm::vec3 worldPosition);

    UiKit& ui;
    const Fighters& fighters;
    Rect& rect;
};
