#include "game/kit/view/Badge.h"

#include "engine/core/Easing.h"
#include "game/data/Data.h"
#include "game/store/Chests.h"

static int FreeChests(const Data& data, const StructDream& dream) {
    const bool hasStarChest =
        data.me && data.me->medal.Get() >= 1 && !IsOpenedToday(dream, starChests[0]);
    return hasStarChest + dream.moonChest0;
}

Badge::Badge(Object& object, BadgeType type) : Component(object), rect(RectOf(object)) {
    rect.Place(3, 2, 4.25f, 1.25f);
    rect.Add<Image>("", UiKit::red).radius = rect.size.y / 2;
    badgeNumber =
        &rect.Add<Label>("", app.Get<UiKit>().Font(10, UiKit::white, Align::Centre, true));
    rect.takesTouch = false;
    rect.Show(false);
    if (type != BadgeType::STORE) return;
    auto& data = app.Get<Data>();
    data.account.Watch(*this, &StructMe::dream,
                       [this, &data](const StructDream& dream) { Set(FreeChests(data, dream)); });
}

void Badge::Set(int number) {
    numberReal = std::min(number, 99);
    if (numberReal < 1) return rect.Show(false);
    // The last of several numbers that come at once is shown.
    app.loop.Delay(*this, 0.3, [this] {
        if (numberReal > 0) Pop();
    });
}

void Badge::Pop() {
    badgeNumber->text = std::to_string(numberReal);
    rect.Show(true);
    const auto scale = [this](glm::vec2 from, glm::vec2 to, std::function<void()> then) {
        app.loop.Stop(squash);
        squash = Change<glm::vec2>(
            app.loop, *this, from, to, 0.1, [this](glm::vec2 now) { rect.scale = now; },
            std::move(then));
    };
    scale({0.8f, 1}, {1.2f, 0.9f}, [scale] { scale({1.2f, 0.9f}, {1, 1}, {}); });
}
