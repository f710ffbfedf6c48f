#include "game/ui/view/Badge.h"

#include "engine/core/Easing.h"
#include "game/ui/view/TextOutline.h"

Badge::Badge(Object& object) : Component(object), rect(GetOrAddRect(object)) {
    rect.Place(3, 2, 4.25f, 1.25f);
    rect.Add<Image>("", UiKit::red).cornerRadius = rect.size.y / 2;
    badgeNumber =
        &rect.Add<Label>("", app.Get<UiKit>().Font(10, UiKit::white, Align::Centre, true));
    AddOutline(*badgeNumber, UiKit::red);
    rect.acceptsTouches = false;
    rect.SetVisible(false);
}

void Badge::Set(int number) {
    numberReal = std::min(number, 99);
    if (numberReal < 1) return rect.SetVisible(false);
    // Wait before showing the number, because it may change again at once.
    app.loop.Delay(*this, 0.3, [this] {
        if (numberReal > 0) ShowBadgeNumber();
    });
}

void Badge::ShowBadgeNumber() {
    badgeNumber->text = std::to_string(numberReal);
    rect.SetVisible(true);
    const auto scale = [this](glm::vec2 from, glm::vec2 to, std::function<void()> then) {
        app.loop.Stop(scaleTween);
        scaleTween = AnimateValue<glm::vec2>(
            app.loop, *this, from, to, 0.1, [this](glm::vec2 now) { rect.scale = now; },
            std::move(then));
    };
    scale({0.8f, 1}, {1.2f, 0.9f}, [scale] { scale({1.2f, 0.9f}, {1, 1}, {}); });
}
