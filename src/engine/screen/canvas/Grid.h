#pragma once
#include "engine/screen/canvas/Rect.h"

// Lays the shown children of its rectangle out in rows, from the top left.
class Grid : public Component {
public:
    Grid(Object& object, int columns, glm::vec2 cell, glm::vec2 spacing = {});
    void LateUpdate() override { Arrange(); }

    float Arrange();  // returns the height of all rows

    int columns;
    glm::vec2 cell, spacing;
    glm::vec2 padding{0};  // left and top

private:
    Rect& rect;
};
