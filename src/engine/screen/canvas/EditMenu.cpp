#include "engine/screen/canvas/EditMenu.h"

#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"
#include "engine/screen/canvas/Label.h"

static constexpr float itemWidth = 6, itemHeight = 4, gap = 1;  // in layout units

Rect& ShowEditMenu(const Rect& field, std::vector<EditMenuItem> items) {
    Rect* screen = field.parent;
    while (screen->parent) screen = screen->parent;
    const float unit = field.app.Get<Canvas>().unit;
    const glm::vec2 size(itemWidth * unit * float(items.size()), itemHeight * unit);
    const Box fieldBox = field.GetScreenBox();
    const float x = glm::clamp(fieldBox.Middle().x - size.x / 2, 0.0f, screen->size.x - size.x);
    const float yAboveField = screen->size.y - fieldBox.max.y - size.y - gap * unit;
    const float y = yAboveField > 0 ? yAboveField : screen->size.y - fieldBox.min.y + gap * unit;

    Rect& menu = screen->AddChild("editMenu").setTransform(size.x, size.y, x, y);
    menu.Add<Image>("", Color(0.25f, 0.26f, 0.32f, 0.95f)).cornerRadius = unit;
    for (std::size_t i = 0; i < items.size(); ++i) {
        Rect& item = menu.AddChild("item").Place(itemWidth, itemHeight, itemWidth * float(i), 0);
        item.Add<Label>(items[i].name,
                        TextStyle{.size = 1.75f * unit, .color = Color(1), .align = Align::Centre});
        item.onClick = std::move(items[i].onClick);
    }
    return menu;
}
