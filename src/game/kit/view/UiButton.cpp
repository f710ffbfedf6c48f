#include "game/kit/view/UiButton.h"

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Canvas.h"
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

Color UiButton::Rim(ButtonType type) {
    switch (type) {
        case ButtonType::Blue:
            return {0.13f, 0.42f, 0.62f, 1};
        case ButtonType::Dark:
            return {0.4f, 0.4f, 0.44f, 1};
        case ButtonType::Yellow:
            return {0.69f, 0.4f, 0.05f, 1};
        case ButtonType::Green:
            return {0.1f, 0.47f, 0.3f, 1};
        case ButtonType::Red:
            return {0.64f, 0.23f, 0.25f, 1};
        default:
            return Color(0);
    }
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
    for (Graphic* graphic : rect.Graphics())
        if (auto* label = dynamic_cast<Label*>(graphic)) {
            label->outlineColor = Rim(typeButton);
            label->outline = label->outlineColor.a > 0 ? rim * app.Get<Canvas>().unit : 0;
        }
    Image* face = Face();
    if (!face || typeButton == ButtonType::None) return;
    const auto& color = colors[int(typeButton)];
    face->color = isPressed ? color.pressed : color.normal;
}
