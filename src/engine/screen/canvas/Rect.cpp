#include "engine/screen/canvas/Rect.h"

#include <algorithm>
#include <cmath>

#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"

static Rect* FindParentRect(const Object& object) {
    for (const Object* ancestor = object.parent; ancestor; ancestor = ancestor->parent)
        if (Rect* rect = ancestor->Find<Rect>()) return rect;
    return nullptr;
}

Rect::Rect(Object& object) : Component(object), parent(FindParentRect(object)) {
    if (parent) return;
    anchor = pivot = {0, 0};
    if (auto* window = app.Find<Window>())
        window->size.Watch(*this, [this](glm::ivec2 windowSize) { size = windowSize; });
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
    const float oldWidth = std::exchange(size.x, std::ceil(width));
    position.x += (size.x - oldWidth) * (pivot.x - anchor.x);
    return *this;
}

Rect& Rect::setHeight(float height) {
    const float oldHeight = std::exchange(size.y, std::ceil(height));
    position.y += (size.y - oldHeight) * (pivot.y - anchor.y);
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

Rect& Rect::AnchorToMiddle() {
    position.x += (std::exchange(anchor.x, 0.5f) - 0.5f) * parent->size.x;
    return *this;
}

AffineTransform Rect::GetTransformToParent() const {
    AffineTransform transform{glm::mat2(scale.x, 0, 0, scale.y), position};
    if (rotation != 0) {
        const float angle = glm::radians(rotation), c = std::cos(angle), s = std::sin(angle);
        transform.matrix = glm::mat2(c, s, -s, c) * transform.matrix;
    }
    if (parent) transform.offset += parent->GetLocalBox().min + anchor * parent->size;
    return transform;
}

AffineTransform Rect::GetTransformToScreen() const {
    return parent ? parent->GetTransformToScreen() * GetTransformToParent()
                  : GetTransformToParent();
}

Box Rect::GetScreenBox() const {
    const AffineTransform transform = GetTransformToScreen();
    const Box area = GetLocalBox();
    const glm::vec2 corners[] = {transform * area.min, transform * area.max,
                                 transform * glm::vec2(area.min.x, area.max.y),
                                 transform * glm::vec2(area.max.x, area.min.y)};
    Box bounds{corners[0], corners[0]};
    for (glm::vec2 corner : corners)
        bounds = {glm::min(bounds.min, corner), glm::max(bounds.max, corner)};
    return bounds;
}

Rect& GetOrAddRect(Object& object) {
    Rect* rect = object.Find<Rect>();
    return rect ? *rect : object.Add<Rect>();
}

Graphic::Graphic(Object& object) : Component(object), rect(GetOrAddRect(object)) {
    rect.graphics.push_back(this);
}

Graphic::~Graphic() { std::erase(rect.graphics, this); }
