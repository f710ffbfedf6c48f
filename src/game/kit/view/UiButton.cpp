#include "game/kit/view/UiButton.h"

#include "engine/core/Easing.h"
#include "game/kit/view/UiKit.h"

UiButton::UiButton(Object& object, ButtonType type)
    : Component(object), rect(RectOf(object)), typeButton(type) {
    rect.onDown = [this] {
        isDown = true;
        Press(true);
    };
    rect.onEnter = [this] {
        if (isDown) Press(true);
    };
    rect.onExit = [this] {
        if (isDown) Press(false);
    };
    rect.onUp = [this] {
        if (std::exchange(isDown, false)) Press(false);
    };
    Paint(false);
}

void UiButton::SetTypeButton(ButtonType type) {
    typeButton = type;
    Paint(false);
}

void UiButton::Press(bool on) {
    if (!enabled) return;
    Paint(on);
    app.loop.Stop(bounce);
    if (on)
        rect.scale = glm::vec2(0.95f);
    else if (rect.scale != glm::vec2(1))
        bounce = Change<glm::vec2>(
            app.loop, *this, rect.scale, glm::vec2(1), 0.15,
            [this](glm::vec2 scale) { rect.scale = scale; }, {}, EaseBack);
}

Image* UiButton::Face() const {
    for (Graphic* graphic : rect.Graphics())
        if (auto* image = dynamic_cast<Image*>(graphic); image && image->takesTouch) return image;
    return nullptr;
}

void UiButton::Paint(bool isPressed) {
    static constexpr struct {
        Color normal, pressed;
    } colors[] = {
        {UiKit::blue, {0.255f, 0.722f, 0.937f, 1}},
        {UiKit::white, UiKit::whiteLight},
        {UiKit::whiteLight, UiKit::gray},
        {UiKit::gray, UiKit::grayDeep},
        {UiKit::no, UiKit::black},
        {UiKit::yellowDeep, UiKit::yellowDeepest},
        {UiKit::green, UiKit::greenDeep},
        {UiKit::blueLight, UiKit::blueLightDeep},
        {UiKit::redLight, UiKit::redDeep},
    };
    Image* face = Face();
    if (!face || typeButton == ButtonType::None) return;
    const auto& color = colors[int(typeButton)];
    face->color = isPressed ? color.pressed : color.normal;
}
