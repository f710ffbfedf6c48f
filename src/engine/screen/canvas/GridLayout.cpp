#include "engine/screen/canvas/GridLayout.h"

GridLayout::GridLayout(Object& object, int columns, glm::vec2 cellSize, glm::vec2 spacing)
    : Component(object),
      columns(columns),
      cellSize(cellSize),
      spacing(spacing),
      gridContainer(GetOrAddRect(object)) {}

float GridLayout::ArrangeChildren() {
    int count = 0;
    for (const auto& child : gridContainer.object.Children()) {
        Rect* item = child->Find<Rect>();
        if (!item || !child->IsSelfActive() || child->IsDestroyed()) continue;
        const glm::vec2 position =
            padding + glm::vec2(count % columns, count / columns) * (cellSize + spacing);
        item->setTransform(cellSize.x, cellSize.y, position.x, position.y);
        ++count;
    }
    const int rows = (count + columns - 1) / columns;
    return rows == 0 ? 0 : padding.y + float(rows) * (cellSize.y + spacing.y) - spacing.y;
}
