#include "game/battle/fighters/view/PlayerPortrait.h"

#include "engine/anim/Animator.h"
#include "engine/anim/StateMachines.h"
#include "engine/screen/3d/Models.h"
#include "game/battle/fighters/view/DressedFigure.h"

static Animator* AddPortraitAnimator(Object& object) {
    const auto* machines = object.app.Find<StateMachines>();
    return machines ? &object.Add<Animator>(machines->Get("portrait")) : nullptr;
}

PlayerPortrait::PlayerPortrait(Object& object)
    : Component(object),
      figure(object.Add<DressedFigure>(Models::Look, "PortraitPlayer")),
      animator(AddPortraitAnimator(object)),
      nextGestureAt(app.loop.clock.time + 2.5) {}

void PlayerPortrait::Update() {
    const double time = app.loop.clock.time;
    if (time >= nextBlinkAt) {
        figure.Blink();
        // The sine makes the intervals slightly irregular.
        nextBlinkAt = time + 2.5 + 2 * std::abs(std::sin(time));
    }
    if (idleMode == IdleMode::Still || time < nextGestureAt) return;
    static constexpr const char* atHome[] = {"greet", "stretch", "lookout", "yawn"};
    static constexpr const char* waiting[] = {"lookout", "greet"};
    const bool isWaiting = idleMode == IdleMode::Waiting;
    PlayGesture(isWaiting ? waiting[gestureCount++ % 2] : atHome[gestureCount++ % 4]);
    nextGestureAt = time + (isWaiting ? 4 : 6) + 2 * std::abs(std::sin(time));
}

void PlayerPortrait::PlayGesture(std::string_view gesture) {
    if (animator) animator->Set(gesture, 1);
    // No automatic gesture may interrupt this one.
    nextGestureAt = std::max(nextGestureAt, app.loop.clock.time + 4);
}

void PlayerPortrait::Show(const StructUser& user) {
    if (!hasDressed) {
        hasDressed = true;
        if (!figure.Dress(user, {.inPortraitMode = true})) return;
    }
    if (object.name != "FriendPortrait") object.SetActive(true);
}
