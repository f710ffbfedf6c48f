#include "game/battle/fighters/view/DamageNumber.h"

#include <ranges>

#include "engine/core/Easing.h"
#include "game/battle/fighters/Character.h"
#include "game/ui/view/TextOutline.h"

static constexpr float finalScale = 15.0f / 18;
static constexpr double popSeconds = 0.12;
static constexpr float riseDistance = 3;  // dp by which the number rises
// Newer numbers push older ones up. A number is removed when it is this many dp above its start.
static constexpr float maxRise = 12;

static Color GetNumberColor(NumberType type) {
    if (type == NumberType::HEAL) return UiKit::cyan;
    if (type == NumberType::CRITICAL) return UiKit::yellowDeep;
    return type == NumberType::DOT ? UiKit::orange : UiKit::red;
}

static int GetNumberFontSize(NumberType type) {
    return type == NumberType::CRITICAL ? 26 : type == NumberType::DOT ? 15 : 18;
}

static Rect& GetPooledLabel(FighterLabels& labels) {
    // Maximum number of unused labels that are kept for later numbers.
    static constexpr std::size_t maxPooledLabels = 30;
    auto& pool = labels.pools.CreatGameObjectPool<Pool>("DamageNumber");
    pool.maxCount = maxPooledLabels;
    if (!pool.addPrefabComponents)
        pool.addPrefabComponents = [](Object& copy) {
            Label& text = copy.Add<Label>();
            AddDarkOutline(text);
            text.wrapsLines = false;
        };
    return GetOrAddRect(*pool.Get({}, 0));
}

// Numbers of the type DOT start above the fighter and not beside it, where they would cover the
// buff icons.
DamageNumber::DamageNumber(Object& object, const Character& character, int number, NumberType type,
                           bool isOdd)
    : Component(object),
      labels(app.Get<FighterLabels>()),
      label(GetPooledLabel(labels)),
      character(character),
      anchorHeight(type == NumberType::DOT ? character.GetHeight() : 0),
      lineHeight(0.11f * float(GetNumberFontSize(type))),
      offset(type == NumberType::DOT ? glm::vec2(0, 4.6f) : glm::vec2(isOdd ? 4.6f : 4.1f, 5.9f)),
      initialOffsetY(offset.y) {
    if (character.IsPlayer()) offset.x = -offset.x;
    const auto& ui = app.Get<UiKit>();
    static constexpr float labelWidth = 8;
    Rect& rect = label->setTransform(ui.Dp(labelWidth), ui.Dp(3), 0, 0);
    rect.scale = {1, 1};
    const bool isHeal = type == NumberType::HEAL;
    Label& digits = *rect.object.Find<Label>();
    digits.text = isHeal       ? "+" + std::to_string(-number)
                  : number > 0 ? std::to_string(number)
                               : "免疫";
    const Color color = isHeal || number > 0 ? GetNumberColor(type) : UiKit::white;
    const Align align = type == NumberType::DOT ? Align::Centre
                        : character.IsPlayer()  ? Align::Left
                                                : Align::Right;
    digits.style = ui.Font(GetNumberFontSize(type), color, align, true);
    width = digits.GetTextSize().x / ui.unit;
    if (align != Align::Centre)
        centeringOffset = (labelWidth - width) / (align == Align::Left ? -2 : 2);
    labels.Place(rect, character, anchorHeight, offset, false);

    const auto scaleTo = [this, &rect](float from, float to, double seconds,
                                       std::function<void()> then) {
        AnimateValue<float>(
            app.loop, *this, from, to, seconds, [&rect](float now) { rect.scale = glm::vec2(now); },
            std::move(then));
    };
    scaleTo(1.5f, 1, popSeconds, [scaleTo] { scaleTo(1, finalScale, 0.9 - popSeconds, {}); });
    AnimateValue<float>(
        app.loop, *this, offset.y, offset.y + riseDistance, 1,
        [this](float now) { offset.y = now; }, [this] { this->object.Destroy(); });
    PushOlderNumbersUp();
}

Box DamageNumber::GetScreenBounds() const {
    const glm::vec2 middle = label->position / app.Get<UiKit>().unit +
                             glm::vec2(centeringOffset, targetLift - currentLift);
    const glm::vec2 half = glm::vec2(width, lineHeight) / 2.0f;
    return {middle - half, middle + half};
}

// Moves older numbers up until none overlap. Numbers that get too high are removed.
void DamageNumber::PushOlderNumbersUp() {
    static constexpr float gap = 0.01f;
    std::vector<Box> occupied{GetScreenBounds()};
    for (const auto& number : std::views::reverse(object.parent->Children())) {
        auto* other = number->Find<DamageNumber>();
        if (!other || other == this || number->IsDestroyed()) continue;
        const auto overlaps = [other](const Box& box) {
            return !box.Intersection(other->GetScreenBounds()).IsEmpty();
        };
        for (auto box = occupied.begin();
             (box = std::ranges::find_if(occupied, overlaps)) != occupied.end();)
            other->targetLift += box->max.y - other->GetScreenBounds().min.y + gap;
        occupied.push_back(other->GetScreenBounds());
        const float totalRise = other->offset.y - other->initialOffsetY + other->targetLift;
        if (totalRise + other->lineHeight / 2 > maxRise) number->Destroy();
    }
}

void DamageNumber::OnDestroy() {
    if (label) labels.pools.RemoveGameObject("DamageNumber", label->object);
}

void DamageNumber::LateUpdate() {
    // The speed of the push is the remaining distance times this factor, so it slows down.
    static constexpr float liftSpeed = 20;
    currentLift = glm::mix(currentLift, targetLift,
                           std::min(liftSpeed * float(app.loop.clock.DeltaTime()), 1.0f));
    if (character)
        labels.Place(*label, *character, anchorHeight, offset + glm::vec2(0, currentLift), true);
}
