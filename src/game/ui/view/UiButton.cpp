#include "game/ui/view/UiButton.h"

#include "engine/core/Easing.h"
#include "engine/screen/canvas/Canvas.h"
#include "game/ui/view/TextOutline.h"
#include "game/ui/view/UiKit.h"

UiButton::UiButton(Object& object, ButtonType type)
    : Component(object), rect(GetOrAddRect(object)), typeButton(type) {
    rect.onDown = [this] {
        isFingerDown = true;
        SetPressed(true);
    };
    rect.onEnter = [this] {
        if (isFingerDown) SetPressed(true);
    };
    rect.onExit = [this] {
        if (isFingerDown) SetPressed(false);
    };
    rect.onUp = [this] {
        if (std::exchange(isFingerDown, false)) SetPressed(false);
    };
    UpdateButtonColors(false);
}

void UiButton::SetTypeButton(ButtonType type) {
    typeButton = type;
    UpdateButtonColors(false);
}

void UiButton::SetPressed(bool isPressed) {
    if (!enabled) return;
    UpdateButtonColors(isPressed);
    app.loop.Stop(bounceTween);
    if (isPressed)
        rect.scale = glm::vec2(0.95f);
    else if (rect.scale != glm::vec2(1))
        bounceTween = AnimateValue<glm::vec2>(
            app.loop, *this, rect.scale, glm::vec2(1), 0.15,
            [this](glm::vec2 scale) { rect.scale = scale; }, {}, EaseBack);
}

Image* UiButton::Background() const {
    for (Graphic* graphic : rect.Graphics())
        if (auto* image = dynamic_cast<Image*>(graphic); image && image->acceptsTouches)
            return image;
    return nullptr;
}

static constexpr struct {
    Color normalColor, pressedColor;
    Color textColor = UiKit::white;
} colorsByType[] = {
    {UiKit::blue, {0.255f, 0.722f, 0.937f, 1}},
    {UiKit::white, UiKit::whiteLight, UiKit::black},
    {UiKit::whiteLight, UiKit::gray, UiKit::black},
    {UiKit::gray, UiKit::grayDeep, UiKit::black},
    {UiKit::no, UiKit::black},
    {UiKit::yellowDeep, UiKit::yellowDeepest},
    {UiKit::green, UiKit::greenDeep},
    {UiKit::blueLight, UiKit::blueLightDeep, UiKit::blue},
    {UiKit::redLight, UiKit::redDeep},
};

Color UiButton::TextColor(ButtonType type) {
    return type == ButtonType::None ? UiKit::white : colorsByType[int(type)].textColor;
}

Color UiButton::OutlineColor(ButtonType type) {
    const auto& colors = colorsByType[int(type)];
    return colors.textColor == UiKit::white ? Darken(colors.normalColor) : Color(0);
}

void UiButton::UpdateButtonColors(bool isPressed) {
    if (typeButton == ButtonType::None) return;
    for (Graphic* graphic : rect.Graphics())
        if (auto* label = dynamic_cast<Label*>(graphic)) {
            label->outlineColor = OutlineColor(typeButton);
            label->outlineWidth =
                label->outlineColor.a > 0 ? outlineWidth * app.Get<Canvas>().unit : 0;
        }
    if (Image* background = Background()) {
        const auto& color = colorsByType[int(typeButton)];
        background->color = isPressed ? color.pressedColor : color.normalColor;
    }
}
