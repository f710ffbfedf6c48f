#include "game/battle/fighters/view/PlayerPortrait.h"

#include "engine/anim/StateMachines.h"

static Animator* AddAnimator(Object& object) {
    const auto* machines = object.app.Find<StateMachines>();
    return machines ? &object.Add<Animator>(machines->Get("portrait")) : nullptr;
}

PlayerPortrait::PlayerPortrait(Object& object)
    : Component(object),
      figure(object.Add<DressedFigure>(Models::Look, "PortraitPlayer")),
      animator(AddAnimator(object)),
      gestureAt(app.loop.clock.time + 2.5) {}

void PlayerPortrait::Update() {
    const double time = app.loop.clock.time;
    if (time >= blinkAt) {
        figure.Blink();
        // The sine makes the intervals slightly irregular.
        blinkAt = time + 2.5 + 2 * std::abs(std::sin(time));
    }
    if (idleMode == IdleMode::Still || time < gestureAt) return;
    static constexpr const char* atHome[] = {"greet", "stretch", "lookout", "yawn"};
    static constexpr const char* waiting[] = {"lookout", "greet"};
    const bool isWaiting = idleMode == IdleMode::Waiting;
    PlayGesture(isWaiting ? waiting[gestures++ % 2] : atHome[gestures++ % 4]);
    gestureAt = time + (isWaiting ? 4 : 6) + 2 * std::abs(std::sin(time));
}

void PlayerPortrait::PlayGesture(std::string_view gesture) {
    if (animator) animator->Set(gesture, 1);
    // No other gesture may interrupt this one.
    gestureAt = std::max(gestureAt, app.loop.clock.time + 4);
}

void PlayerPortrait::Show(const StructUser& user) {
    if (!hasDressed) {
        hasDressed = true;
        if (!figure.Dress(user, {.inPortraitMode = true})) return;
    }
    if (object.name != "FriendPortrait") object.SetActive(true);
}
