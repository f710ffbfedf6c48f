#include "engine/screen/canvas/Grid.h"

Grid::Grid(Object& object, int columns, glm::vec2 cell, glm::vec2 spacing)
    : Component(object),
      columns(columns),
      cell(cell),
      spacing(spacing),
      rect(GetOrAddRect(object)) {}

float Grid::Arrange() {
    int count = 0;
    for (const auto& child : rect.object.Children()) {
        Rect* item = child->Find<Rect>();
        if (!item || !child->IsSelfActive() || child->IsDestroyed()) continue;
        const glm::vec2 place =
            padding + glm::vec2(count % columns, count / columns) * (cell + spacing);
        item->setTransform(cell.x, cell.y, place.x, place.y);
        ++count;
    }
    const int rows = (count + columns - 1) / columns;
    return rows == 0 ? 0 : padding.y + float(rows) * (cell.y + spacing.y) - spacing.y;
}
