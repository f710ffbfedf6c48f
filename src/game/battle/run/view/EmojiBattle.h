#pragma once
#include "engine/screen/canvas/Touch.h"
#include "game/kit/view/UiKit.h"

// Faces to show the companion. With a season card the first four are acted as well.
class EmojiBattle final : public Component {
public:
    explicit EmojiBattle(Object& object);

private:
    void Choose(int emoji);
    void Hide();

    UiKit& ui;
    Rect& rect;
    TouchLayer layer{app};
    bool isClosing = false;
};
