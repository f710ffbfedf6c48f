#include "engine/screen/canvas/EditMenu.h"

#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/Image.h"
#include "engine/screen/canvas/Label.h"

static constexpr float itemWidth = 6, height = 4, gap = 1;  // in layout units

Rect& ShowEditMenu(const Rect& field, std::vector<EditMenuItem> items) {
    Rect* page = field.parent;
    while (page->parent) page = page->parent;
    const float unit = field.app.Get<Canvas>().unit;
    const glm::vec2 size(itemWidth * unit * float(items.size()), height * unit);
    const Box below = field.ScreenBox();
    const float x = glm::clamp(below.Middle().x - size.x / 2, 0.0f, page->size.x - size.x);
    const float above = page->size.y - below.max.y - size.y - gap * unit;
    const float y = above > 0 ? above : page->size.y - below.min.y + gap * unit;

    Rect& menu = page->AddChild("editMenu").setTransform(size.x, size.y, x, y);
    menu.Add<Image>("", Color(0.25f, 0.26f, 0.32f, 0.95f)).radius = unit;
    for (std::size_t i = 0; i < items.size(); ++i) {
        Rect& item = menu.AddChild("item").Place(itemWidth, height, itemWidth * float(i), 0);
        item.Add<Label>(items[i].name,
                        TextStyle{.size = 1.75f * unit, .color = Color(1), .align = Align::Centre});
        item.onClick = std::move(items[i].choose);
    }
    return menu;
}
