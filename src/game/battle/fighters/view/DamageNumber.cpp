#include "game/battle/fighters/view/DamageNumber.h"

#include <ranges>

#include "engine/core/Easing.h"
#include "game/battle/fighters/Character.h"
#include "game/kit/view/DarkRim.h"

static constexpr float lastSize = 15.0f / 18;  // of the letters
static constexpr double popSeconds = 0.12;
static constexpr float rise = 3;      // units
static constexpr float highest = 12;  // above where they start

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
      isBurn(type == NumberType::DOT),
      height(isBurn ? character.Height() : 0),
      lineHeight(0.11f * float(SizeOf(type))),
      delta(isBurn ? glm::vec2(0, 4.6f) : glm::vec2(isOdd ? 4.6f : 4.1f, 5.9f)) {
    if (character.IsPlayer()) delta.x = -delta.x;
    const auto& ui = app.Get<UiKit>();
    Rect& rect = RectOf(object).setTransform(ui.Dp(8), ui.Dp(3), 0, 0);
    const bool isHeal = type == NumberType::HEAL;
    const std::string text = isHeal       ? "+" + std::to_string(-number)
                             : number > 0 ? std::to_string(number)
                                          : "免疫";
    const Color color = isHeal || number > 0 ? ColorOf(type) : UiKit::white;
    const Align align = isBurn ? Align::Centre : character.IsPlayer() ? Align::Left : Align::Right;
    Label& label = rect.Add<Label>(text, ui.Font(SizeOf(type), color, align, true));
    AddDarkRim(label);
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
    MakeRoom();
}

// Under many blows the oldest go.
void DamageNumber::MakeRoom() {
    const float start = delta.y;
    float taken = start + lineHeight / 2;
    for (const auto& label : std::views::reverse(object.parent->Children())) {
        auto* other = label->Find<DamageNumber>();
        if (!other || other == this || other->isBurn != isBurn || !other->character ||
            other->character.Get() != character.Get())
            continue;
        const float place = other->delta.y + other->lift;
        other->lift += std::max(taken + other->lineHeight / 2 - place, 0.0f);
        taken = other->delta.y + other->lift + other->lineHeight / 2;
        if (taken > start + highest) other->object.Destroy();
    }
}

void DamageNumber::LateUpdate() {
    static constexpr float quickness = 20;  // shares a second of the way that is left
    lifted = glm::mix(lifted, lift, std::min(quickness * float(app.loop.clock.Delta()), 1.0f));
    if (character)
        labels.Place(RectOf(object), *character, height, delta + glm::vec2(0, lifted), true);
}
