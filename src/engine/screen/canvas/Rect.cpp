#include "engine/screen/canvas/Rect.h"

#include <algorithm>
#include <cmath>

#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"

static Rect* OuterOf(const Object& object) {
    for (const Object* above = object.parent; above; above = above->parent)
        if (Rect* rect = above->Find<Rect>()) return rect;
    return nullptr;
}

Rect::Rect(Object& object) : Component(object), parent(OuterOf(object)) {
    if (parent) return;
    anchor = pivot = {0, 0};
    if (auto* window = app.Find<Window>())
        window->size.Watch(*this, [this](glm::ivec2 whole) { size = whole; });
}

Rect& Rect::AddChild(std::string name) { return object.AddChild(std::move(name)).Add<Rect>(); }

Rect& Rect::Place(float width, float height, float x, float y) {
    const float unit = app.Get<Canvas>().unit;
    return setTransform(width * unit, height * unit, x * unit, y * unit);
}

Rect& Rect::setTransform(float width, float height, float x, float y) {
    return setTransform(width, height, x, false, y, false);
}

Rect& Rect::setTransform(float width, float height, float x, bool alignRight, float y,
                         bool alignBottom) {
    size = glm::ceil(glm::vec2(width, height));
    alignRight ? setXRight(x) : setXLeft(x);
    if (!alignBottom) return setYTop(y);
    anchor.y = 0;
    position.y = std::ceil(y) + size.y * pivot.y;
    return *this;
}

Rect& Rect::setWidth(float width) {
    const float before = std::exchange(size.x, std::ceil(width));
    position.x += (size.x - before) * (pivot.x - anchor.x);
    return *this;
}

Rect& Rect::setHeight(float height) {
    const float before = std::exchange(size.y, std::ceil(height));
    position.y += (size.y - before) * (pivot.y - anchor.y);
    return *this;
}

Rect& Rect::setXLeft(float left) {
    anchor.x = 0;
    position.x = std::ceil(left) + size.x * pivot.x;
    return *this;
}

Rect& Rect::setXRight(float right) {
    anchor.x = 1;
    position.x = -std::ceil(right) - size.x * (1 - pivot.x);
    return *this;
}

Rect& Rect::setYTop(float top) {
    anchor.y = 1;
    position.y = -std::ceil(top) - size.y * (1 - pivot.y);
    return *this;
}

AffineTransform Rect::ToParent() const {
    AffineTransform placement{glm::mat2(scale.x, 0, 0, scale.y), position};
    if (rotation != 0) {
        const float angle = glm::radians(rotation), c = std::cos(angle), s = std::sin(angle);
        placement.matrix = glm::mat2(c, s, -s, c) * placement.matrix;
    }
    if (parent) placement.offset += parent->Area().min + anchor * parent->size;
    return placement;
}

AffineTransform Rect::ToScreen() const {
    return parent ? parent->ToScreen() * ToParent() : ToParent();
}

Box Rect::ScreenBox() const {
    const AffineTransform placement = ToScreen();
    const Box area = Area();
    const glm::vec2 corners[] = {placement * area.min, placement * area.max,
                                 placement * glm::vec2(area.min.x, area.max.y),
                                 placement * glm::vec2(area.max.x, area.min.y)};
    Box around{corners[0], corners[0]};
    for (glm::vec2 corner : corners)
        around = {glm::min(around.min, corner), glm::max(around.max, corner)};
    return around;
}

Rect& GetOrAddRect(Object& object) {
    Rect* rect = object.Find<Rect>();
    return rect ? *rect : object.Add<Rect>();
}

Graphic::Graphic(Object& object) : Component(object), rect(GetOrAddRect(object)) {
    rect.graphics.push_back(this);
}

Graphic::~Graphic() { std::erase(rect.graphics, this); }
