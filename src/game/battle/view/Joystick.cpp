#include "game/battle/view/Joystick.h"

#include "engine/core/Easing.h"
#include "engine/screen/Window.h"

static constexpr float side = 18, bandHeight = 30, idleShare = 0.3f;

Joystick::Joystick(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      originalPosition(ui.screenWidth / 2, ui.Dp(6 + side / 2) + ui.getiPhoneXBottom()),
      pressedRadius(ui.Dp(9)),
      ring(RectOf(object).AddChild("ring")),
      direction(RectOf(object).AddChild("direction")),
      touchCircle(AddTouchCircle(ring.object)) {
    Rect& rect = RectOf(object);
    const float bandTop = ui.screenHeight - ui.getiPhoneXBottom() - ui.Dp(bandHeight);
    Rect& touchArea = rect.AddChild("touchArea")
                          .setTransform(ui.screenWidth, ui.screenHeight - bandTop, 0, bandTop);
    touchArea.Add<Image>("", Color(0));
    touchArea.onDown = [this](const TouchEvent& event) { Press(event); };
    touchArea.onDragStart = [this](const TouchEvent& event) { Press(event); };  // it was let go
    touchArea.onDrag = [this](const TouchEvent& event) {
        if (event.finger == activePointerId) SetTargetPosition(event.at);
    };
    touchArea.onUp = touchArea.onDragEnd = [this](const TouchEvent& event) {
        if (event.finger == activePointerId) ResetPointer();
    };

    const float left = (ui.screenWidth - ui.Dp(side)) / 2, top = bandTop + ui.Dp(6);
    for (Rect* part : {&ring, &direction}) {
        part->setTransform(ui.Dp(side), ui.Dp(side), left, top);
        part->takesTouch = false;
    }
    ring.AddChild("reach")
        .setTransform(ui.Dp(side), ui.Dp(side), 0, 0)
        .Add<RingMesh>(pressedRadius, ui.Dp(0.3f), Color(1, 1, 1, 0.35f));
    touchCircle.color.a = 0.8f;
    direction.Add<Image>("joystick");
    direction.alpha = 0;

    app.Get<Window>().pressed.Listen(*this, [this](const KeyPress& press) {
        constexpr int arrows[] = {KeyPress::Up, KeyPress::Left, KeyPress::Down, KeyPress::Right};
        for (int i = 0; i < 4; ++i)
            if (press.key == arrows[i] || press.key == "wasd"[i]) keys[i] = press.down;
    });
}

void Joystick::Update() {
    const auto [up, left, down, right] = keys;
    const bool isKeyed = up || left || down || right;
    onKey.Emit(isKeyed ? glm::vec3(right - left, 0, up - down) : targetPosition);
}

// A second finger never takes the stick from the first.
void Joystick::Press(const TouchEvent& event) {
    if (activePointerId) return;
    activePointerId = event.finger;
    CircleScale(pressedRadius);
}

void Joystick::SetTargetPosition(glm::vec2 at) {
    const glm::vec2 way = at - originalPosition;
    targetPosition = {way.x, 0, way.y};
    direction.rotation = glm::degrees(std::atan2(way.y, way.x)) - 90;
}

void Joystick::ResetPointer() {
    activePointerId.reset();
    targetPosition = glm::vec3(0);
    CircleScale(idleShare * pressedRadius);
}

void Joystick::CircleScale(float radius) {
    app.loop.Stop(tween);
    tween = Change<float>(app.loop, *this, touchCircle.radiusOut, radius, 0.2, [this](float now) {
        touchCircle.radiusOut = now;
        ShowArrow();
    });
    ShowArrow();
}

void Joystick::ShowArrow() { direction.alpha = touchCircle.radiusOut == pressedRadius ? 1 : 0; }
