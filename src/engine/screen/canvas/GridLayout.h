#pragma once
#include "engine/screen/canvas/Rect.h"

// Arranges the active children of its rectangle in rows, starting at the top left, and sets their
// size to `cellSize`.
class GridLayout : public Component {
public:
    GridLayout(Object& object, int columns, glm::vec2 cellSize, glm::vec2 spacing = {});
    void LateUpdate() override { ArrangeChildren(); }

    float ArrangeChildren();  // returns the height of all rows and the padding above them

    int columns;
    glm::vec2 cellSize, spacing;  // pixels
    glm::vec2 padding{0};         // from the left and the top edge

private:
    Rect& gridContainer;
};
