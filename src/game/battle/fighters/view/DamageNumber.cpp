#include "game/battle/fighters/view/DamageNumber.h"

#include "engine/core/Easing.h"

static constexpr Color edge{0.2f, 0.18f, 0.3f, 1};
static constexpr float lastSize = 15.0f / 18;  // of the letters
static constexpr double popSeconds = 0.12;
static constexpr float rise = 3;  // units

static Color ColorOf(NumberType type) {
    if (type == NumberType::HEAL) return UiKit::cyan;
    if (type == NumberType::CRITICAL) return UiKit::yellowDeep;
    return type == NumberType::DOT ? UiKit::orange : UiKit::red;
}

static int SizeOf(NumberType type) {
    return type == NumberType::CRITICAL ? 26 : type == NumberType::DOT ? 15 : 18;
}

// Beside the bar of who burns stand the signs of it: the number rises above.
DamageNumber::DamageNumber(Object& object, const Character& character, int number, NumberType type,
                           bool isOdd)
    : Component(object),
      labels(app.Get<FighterLabels>()),
      character(character),
      height(type == NumberType::DOT ? character.Height() : 0),
      delta(type == NumberType::DOT ? glm::vec2(0, 4.6f)
            : isOdd                 ? glm::vec2(4.6f, 7.3f)
                                    : glm::vec2(4.1f, 5.9f)) {
    if (character.IsPlayer()) delta.x = -delta.x;
    const auto& ui = app.Get<UiKit>();
    Rect& rect = RectOf(object).setTransform(ui.Dp(8), ui.Dp(3), 0, 0);
    const bool isHeal = type == NumberType::HEAL;
    const std::string text = isHeal       ? "+" + std::to_string(-number)
                             : number > 0 ? std::to_string(number)
                                          : "免疫";
    const Color color = isHeal || number > 0 ? ColorOf(type) : UiKit::white;
    const Align align = type == NumberType::DOT ? Align::Centre
                        : character.IsPlayer()  ? Align::Left
                                                : Align::Right;
    Label& label = rect.Add<Label>(text, ui.Font(SizeOf(type), color, align, true));
    label.outline = ui.Dp(0.18f);
    label.outlineColor = edge;
    label.wraps = false;
    labels.Place(rect, character, height, delta, false);

    const auto scaleTo = [this, &rect](float from, float to, double seconds,
                                       std::function<void()> then) {
        Change<float>(
            app.loop, *this, from, to, seconds, [&rect](float now) { rect.scale = glm::vec2(now); },
            std::move(then));
    };
    scaleTo(1.5f, 1, popSeconds, [scaleTo] { scaleTo(1, lastSize, 0.9 - popSeconds, {}); });
    Change<float>(
        app.loop, *this, delta.y, delta.y + rise, 1, [this](float now) { delta.y = now; },
        [this] { this->object.Destroy(); });
}

void DamageNumber::LateUpdate() {
    if (character) labels.Place(RectOf(object), *character, height, delta, true);
}
