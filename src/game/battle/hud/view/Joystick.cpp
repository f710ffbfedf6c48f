#include "game/battle/hud/view/Joystick.h"

#include "engine/core/Easing.h"
#include "engine/screen/Window.h"
#include "engine/screen/canvas/Canvas.h"

static constexpr float side = 18, bandHeight = 30, idleShare = 0.3f;
// Colour of the dark edges, which make the joystick visible on snow.
static constexpr Color shadeColor{0.16f, 0.2f, 0.4f, 0.22f};
static constexpr float shadeWidth = 0.3f;

Joystick::Joystick(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      originalPosition(ui.screenWidth / 2, ui.Dp(6 + side / 2) + ui.getiPhoneXBottom()),
      pressedRadius(ui.Dp(9)),
      ring(GetOrAddRect(object).AddChild("ring")),
      direction(GetOrAddRect(object).AddChild("direction")),
      touchShade(ring.Add<RingMesh>(0, 0, shadeColor)),
      touchCircle(AddTouchCircle(ring.object)) {
    Rect& rect = GetOrAddRect(object);
    const float bandTop = ui.screenHeight - ui.getiPhoneXBottom() - ui.Dp(bandHeight);
    rect.AddChild("touchAreaUp").setTransform(ui.screenWidth, bandTop, 0, 0).onClick = [this] {
        tappedAbove.Emit();
    };
    Rect& touchArea = rect.AddChild("touchArea")
                          .setTransform(ui.screenWidth, ui.screenHeight - bandTop, 0, bandTop);
    touchArea.Add<Image>("", Color(0));
    touchArea.onDown = [this](const TouchEvent& event) { Press(event); };
    // At the start of a drag onUp is sent first, which releases the joystick. So press it again.
    touchArea.onDragStart = [this](const TouchEvent& event) { Press(event); };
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
    Rect& reach = ring.AddChild("reach").setTransform(ui.Dp(side), ui.Dp(side), 0, 0);
    const float edge = ui.Dp(shadeWidth);
    reach.Add<RingMesh>(pressedRadius + edge / 2, 2 * edge, shadeColor);
    reach.Add<RingMesh>(pressedRadius, edge, Color(1, 1, 1, 0.45f));
    touchCircle.color.a = 0.9f;
    SetRadius(idleShare * pressedRadius);
    direction.Add<Image>("joystick");
    direction.alpha = 0;

    app.Get<Window>().keyPressed.Listen(*this, [this](const KeyPress& press) {
        constexpr int arrows[] = {KeyPress::Up, KeyPress::Left, KeyPress::Down, KeyPress::Right};
        for (int i = 0; i < 4; ++i)
            if (press.key == arrows[i] || press.key == "wasd"[i])
                // The player does not move while typing.
                keys[i] = press.down && !app.Get<Canvas>().focus;
    });
}

void Joystick::Update() {
    const auto [up, left, down, right] = keys;
    const bool isKeyed = up || left || down || right;
    onKey.Emit(isKeyed ? glm::vec3(right - left, 0, up - down) : targetPosition);
}

// A second finger is ignored while the first one holds the joystick.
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
        SetRadius(now);
        ShowArrow();
    });
    ShowArrow();
}

void Joystick::SetRadius(float radius) {
    const float edge = ui.Dp(shadeWidth);
    touchCircle.radiusOut = radius;
    touchShade.radiusOut = radius + edge;
    touchShade.width = touchCircle.width + 2 * edge;
}

void Joystick::ShowArrow() { direction.alpha = touchCircle.radiusOut == pressedRadius ? 1 : 0; }
