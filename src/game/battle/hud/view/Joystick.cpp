#include "game/battle/hud/view/Joystick.h"

#include "engine/core/Easing.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"

static constexpr float joystickSize = 18, bandHeight = 30, idleFraction = 0.3f;
// Colour of the dark edges, which make the joystick visible on snow.
static constexpr Color shadeColor{0.16f, 0.2f, 0.4f, 0.22f};
static constexpr float shadeWidth = 0.3f;

Joystick::Joystick(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      joystickPressedRadius(ui.Dp(9)),
      touchAreaUp(GetOrAddRect(object).AddChild("touchAreaUp")),
      touchArea(GetOrAddRect(object).AddChild("touchArea")),
      ring(GetOrAddRect(object).AddChild("ring")),
      direction(GetOrAddRect(object).AddChild("direction")),
      touchShade(ring.Add<RingMesh>(0, 0, shadeColor)),
      touchCircle(AddTouchCircle(ring.object)) {
    app.Get<Window>().size.Watch(*this, [this](glm::ivec2) { Arrange(); });
    touchAreaUp.onClick = [this] { tappedOutside.Emit(); };
    touchArea.Add<Image>("", Color(0));
    touchArea.onDown = [this](const TouchEvent& event) { HandlePress(event); };
    // At the start of a drag onUp is sent first, which releases the joystick. So press it again.
    touchArea.onDragStart = [this](const TouchEvent& event) { HandlePress(event); };
    touchArea.onDrag = [this](const TouchEvent& event) {
        if (event.fingerId == activePointerId) SetTargetPosition(event.position);
    };
    touchArea.onUp = touchArea.onDragEnd = [this](const TouchEvent& event) {
        if (event.fingerId == activePointerId) ResetPointer();
    };

    ring.acceptsTouches = direction.acceptsTouches = false;
    Rect& outerRing =
        ring.AddChild("reach").setTransform(ui.Dp(joystickSize), ui.Dp(joystickSize), 0, 0);
    const float edge = ui.Dp(shadeWidth);
    outerRing.Add<RingMesh>(joystickPressedRadius + edge / 2, 2 * edge, shadeColor);
    outerRing.Add<RingMesh>(joystickPressedRadius, edge, Color(1, 1, 1, 0.45f));
    touchCircle.color.a = 0.9f;
    SetJoystickRadius(idleFraction * joystickPressedRadius);
    direction.Add<Image>("joystick");
    direction.alpha = 0;

    app.Get<Window>().keyPressed.Listen(*this, [this](const KeyEvent& press) {
        constexpr int arrows[] = {KeyEvent::Up, KeyEvent::Left, KeyEvent::Down, KeyEvent::Right};
        for (int i = 0; i < 4; ++i)
            if (press.key == arrows[i] || press.key == "wasd"[i])
                // The player does not move while typing.
                pressedArrowKeys[i] = press.isDown && !app.Get<Canvas>().focusedField;
    });
}

void Joystick::Arrange() {
    originalPosition = {ui.screenWidth / 2, ui.Dp(6 + joystickSize / 2) + ui.getiPhoneXBottom()};
    const float bandTop = ui.screenHeight - ui.getiPhoneXBottom() - ui.Dp(bandHeight);
    touchAreaUp.setTransform(ui.screenWidth, bandTop, 0, 0);
    touchArea.setTransform(ui.screenWidth, ui.screenHeight - bandTop, 0, bandTop);
    const float left = (ui.screenWidth - ui.Dp(joystickSize)) / 2, top = bandTop + ui.Dp(6);
    for (Rect* part : {&ring, &direction})
        part->setTransform(ui.Dp(joystickSize), ui.Dp(joystickSize), left, top);
}

void Joystick::Update() {
    const auto [up, left, down, right] = pressedArrowKeys;
    const bool isKeyPressed = up || left || down || right;
    onKey.Emit(isKeyPressed ? glm::vec3(right - left, 0, up - down) : targetPosition);
}

void Joystick::HandlePress(const TouchEvent& event) {
    if (activePointerId) return;
    activePointerId = event.fingerId;
    CircleScale(joystickPressedRadius);
}

void Joystick::SetTargetPosition(glm::vec2 touchPosition) {
    const glm::vec2 offset = touchPosition - originalPosition;
    targetPosition = {offset.x, 0, offset.y};
    direction.rotation = glm::degrees(std::atan2(offset.y, offset.x)) - 90;
}

void Joystick::ResetPointer() {
    activePointerId.reset();
    targetPosition = glm::vec3(0);
    CircleScale(idleFraction * joystickPressedRadius);
}

void Joystick::CircleScale(float radius) {
    app.loop.Stop(tween);
    tween =
        AnimateValue<float>(app.loop, *this, touchCircle.radiusOut, radius, 0.2, [this](float now) {
            SetJoystickRadius(now);
            ShowArrow();
        });
    ShowArrow();
}

void Joystick::SetJoystickRadius(float radius) {
    const float edge = ui.Dp(shadeWidth);
    touchCircle.radiusOut = radius;
    touchShade.radiusOut = radius + edge;
    touchShade.width = touchCircle.width + 2 * edge;
}

void Joystick::ShowArrow() {
    direction.alpha = touchCircle.radiusOut == joystickPressedRadius ? 1 : 0;
}
