#include "game/battle/fighters/view/DamageNumber.h"

#include <ranges>

#include "engine/core/Easing.h"
#include "game/battle/fighters/Character.h"
#include "game/ui/view/TextOutline.h"

static constexpr float lastSize = 15.0f / 18;  // final scale of the text
static constexpr double popSeconds = 0.12;
static constexpr float rise = 3;      // dp by which the number rises
static constexpr float highest = 12;  // dp above its start, at which a number is removed

static Color ColorOf(NumberType type) {
    if (type == NumberType::HEAL) return UiKit::cyan;
    if (type == NumberType::CRITICAL) return UiKit::yellowDeep;
    return type == NumberType::DOT ? UiKit::orange : UiKit::red;
}

static int SizeOf(NumberType type) {
    return type == NumberType::CRITICAL ? 26 : type == NumberType::DOT ? 15 : 18;
}

static Rect& TakeLabel(FighterLabels& labels) {
    // Labels that are kept for reuse after many simultaneous hits.
    static constexpr std::size_t most = 30;
    auto& pool = labels.pools.CreatGameObjectPool<Pool>("DamageNumber");
    pool.maxCount = most;
    if (!pool.prefab)
        pool.prefab = [](Object& copy) {
            Label& text = copy.Add<Label>();
            AddDarkOutline(text);
            text.wraps = false;
        };
    return GetOrAddRect(*pool.Get({}, 0));
}

// Numbers for burns and poison start above the fighter, because the buff icons are beside its bar.
DamageNumber::DamageNumber(Object& object, const Character& character, int number, NumberType type,
                           bool isOdd)
    : Component(object),
      labels(app.Get<FighterLabels>()),
      label(TakeLabel(labels)),
      character(character),
      height(type == NumberType::DOT ? character.Height() : 0),
      lineHeight(0.11f * float(SizeOf(type))),
      delta(type == NumberType::DOT ? glm::vec2(0, 4.6f) : glm::vec2(isOdd ? 4.6f : 4.1f, 5.9f)),
      start(delta.y) {
    if (character.IsPlayer()) delta.x = -delta.x;
    const auto& ui = app.Get<UiKit>();
    static constexpr float room = 8;
    Rect& rect = label->setTransform(ui.Dp(room), ui.Dp(3), 0, 0);
    rect.scale = {1, 1};
    const bool isHeal = type == NumberType::HEAL;
    Label& shown = *rect.object.Find<Label>();
    shown.text = isHeal       ? "+" + std::to_string(-number)
                 : number > 0 ? std::to_string(number)
                              : "免疫";
    const Color color = isHeal || number > 0 ? ColorOf(type) : UiKit::white;
    const Align align = type == NumberType::DOT ? Align::Centre
                        : character.IsPlayer()  ? Align::Left
                                                : Align::Right;
    shown.style = ui.Font(SizeOf(type), color, align, true);
    width = shown.Preferred().x / ui.unit;
    if (align != Align::Centre) centerOffset = (room - width) / (align == Align::Left ? -2 : 2);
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
    ResolveOverlaps();
}

Box DamageNumber::Bounds() const {
    const glm::vec2 middle =
        label->position / app.Get<UiKit>().unit + glm::vec2(centerOffset, targetLift - currentLift);
    const glm::vec2 half = glm::vec2(width, lineHeight) / 2.0f;
    return {middle - half, middle + half};
}

// Moves older numbers up until none overlap. Numbers that get too high are removed.
void DamageNumber::ResolveOverlaps() {
    static constexpr float gap = 0.01f;
    std::vector<Box> taken{Bounds()};
    for (const auto& number : std::views::reverse(object.parent->Children())) {
        auto* other = number->Find<DamageNumber>();
        if (!other || other == this || number->IsDestroyed()) continue;
        const auto isInItsWay = [other](const Box& box) {
            return !box.Intersection(other->Bounds()).IsEmpty();
        };
        for (auto box = taken.begin();
             (box = std::ranges::find_if(taken, isInItsWay)) != taken.end();)
            other->targetLift += box->max.y - other->Bounds().min.y + gap;
        taken.push_back(other->Bounds());
        const float risen = other->delta.y - other->start + other->targetLift;
        if (risen + other->lineHeight / 2 > highest) number->Destroy();
    }
}

void DamageNumber::OnDestroy() {
    if (label) labels.pools.RemoveGameObject("DamageNumber", label->object);
}

void DamageNumber::LateUpdate() {
    static constexpr float quickness = 20;  // fraction of the remaining distance per second
    currentLift = glm::mix(currentLift, targetLift,
                           std::min(quickness * float(app.loop.clock.Delta()), 1.0f));
    if (character)
        labels.Place(*label, *character, height, delta + glm::vec2(0, currentLift), true);
}
