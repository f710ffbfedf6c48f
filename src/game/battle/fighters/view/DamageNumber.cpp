#include "game/battle/fighters/view/DamageNumber.h"

#include "engine/core/Easing.h"

static constexpr Color edge{0.2f, 0.18f, 0.3f, 1};
static constexpr float lastSize = 15.0f / 18;  // of the letters
static constexpr float rise = 3;               // units

DamageNumber::DamageNumber(Object& object, const Character& character, int number, NumberType type,
                           bool isOdd)
    : Component(object),
      labels(app.Get<FighterLabels>()),
      character(character),
      delta(isOdd ? glm::vec2(4.6f, 7.3f) : glm::vec2(4.1f, 5.9f)) {
    if (character.IsPlayer()) delta.x = -delta.x;
    const auto& ui = app.Get<UiKit>();
    Rect& rect = RectOf(object).setTransform(ui.Dp(8), ui.Dp(3), 0, 0);
    const bool isHeal = type == NumberType::HEAL;
    const std::string text = isHeal       ? "+" + std::to_string(-number)
                             : number > 0 ? std::to_string(number)
                                          : "免疫";
    const Color color = isHeal ? UiKit::cyan : number > 0 ? UiKit::red : UiKit::white;
    const Align align = character.IsPlayer() ? Align::Left : Align::Right;
    Label& label = rect.Add<Label>(text, ui.Font(18, color, align, true));
    label.outline = ui.Dp(0.18f);
    label.outlineColor = edge;
    label.wraps = false;
    labels.Place(rect, character, 0, delta, false);

    Change<float>(app.loop, *this, 1, lastSize, 0.9,
                  [&rect](float now) { rect.scale = glm::vec2(now); });
    Change<float>(
        app.loop, *this, delta.y, delta.y + rise, 1, [this](float now) { delta.y = now; },
        [this] { this->object.Destroy(); });
}

void DamageNumber::LateUpdate() {
    if (character) labels.Place(RectOf(object), *character, 0, delta, true);
}
