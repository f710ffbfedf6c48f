#include "game/ui/view/Notification.h"

#include "engine/core/Easing.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"

static constexpr const char* name = "Notification";

Notification::Notification(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      notificationCard(GetOrAddRect(object).AddChild("holder")) {
    GetOrAddRect(object).setTransform(ui.screenWidth, ui.Dp(10), 0, 0);
    notificationCard.setTransform(ui.Dp(43), ui.Dp(10), (ui.screenWidth - ui.Dp(43)) / 2,
                                  -ui.Dp(10));
}

// Returns whether no other notification is open. Only the first of several notifications plays a
// sound.
static bool IsOnlyOpenNotification(const Object& banner) {
    return std::ranges::none_of(banner.parent->Children(), [&banner](const auto& other) {
        return other.get() != &banner && other->name == name;
    });
}

void Notification::Start() {
    ui.Card(notificationCard).ninePatchCornerSize = ui.Dp(1.5f);
    notificationCard.AddChild("image").Place(6, 6, 2, 2).Add<::Image>(Image);
    notificationCard.AddChild("title")
        .Place(21, 3, 9.5f, 2)
        .Add<Label>(Title, ui.Font(15, UiKit::title, Align::Left, true));
    notificationCard.AddChild("description")
        .Place(21, 3, 9.5f, 5)
        .Add<Label>(Description, ui.Font(13));
    Rect& button = notificationCard.AddChild("button").Place(10, 4, 31, 3);
    ui.Button(button, ButtonText, ButtonType::Blue, 13);
    OneClickRx(button, [this] {
        PlaySFX(app, "confirm");
        const auto action = ButtonAction;
        onNotificationIgnored = {};
        SlideUp();
        if (action) action();
    });
    notificationCard.onDragStart = [this] { dragDistance = {}; };
    notificationCard.onDrag = [this](const TouchEvent& touch) {
        dragDistance += touch.movement;
        if (dragDistance.y > 5 && dragDistance.y > std::abs(dragDistance.x)) SlideUp();
    };
    SlideDown();
    if (IsOnlyOpenNotification(object)) PlaySFX(app, "photo");
}

void Notification::SlideNotificationTo(float top, std::function<void()> then) {
    app.loop.Stop(slideTween);
    const float before = notificationCard.position.y;
    notificationCard.setYTop(top);
    const float after = std::exchange(notificationCard.position.y, before);
    slideTween = AnimateValue<float>(
        app.loop, *this, before, after, 0.3, [this](float y) { notificationCard.position.y = y; },
        std::move(then));
}

// Touches pass through the card until it stops moving: they were meant for the elements below it.
void Notification::SlideDown() {
    notificationCard.acceptsTouches = false;
    SlideNotificationTo(ui.getiPhoneXTop() + ui.Dp(1), [this] {
        notificationCard.acceptsTouches = true;
        hideTimer = app.loop.Delay(*this, seconds, [this] { SlideUp(); });
    });
}

void Notification::SlideUp() {
    if (std::exchange(isClosing, true)) return;
    app.loop.Stop(hideTimer);
    if (onNotificationIgnored) onNotificationIgnored();
    SlideNotificationTo(-ui.Dp(10), [this] { object.Destroy(); });
}
