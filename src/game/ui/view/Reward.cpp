#include "game/ui/view/Reward.h"

#include <numbers>

#include "engine/core/Easing.h"
#include "game/ui/view/PlaySFX.h"

namespace {

class Confetti : public Component {
public:
    explicit Confetti(Object& object) : Component(object), ui(app.Get<UiKit>()) {}
    void Start() override;

private:
    void Throw(int index);
    const UiKit& ui;
};

void Confetti::Start() {
    PlaySFX(app, "reward");
    constexpr int pieces = 36;
    for (int i = 0; i < pieces; ++i) Throw(i);
}

// Throws one piece of confetti from the middle of the screen, more up than down, and lets it fall.
// Every third piece is a star.
void Confetti::Throw(int index) {
    static constexpr Color papers[] = {UiKit::yellowDeep, UiKit::purple, UiKit::blue, UiKit::red};
    constexpr float golden = std::numbers::phi_v<float>, turn = 2 * std::numbers::pi_v<float>;
    const bool isStar = index % 3 == 0;
    const float angle = turn * golden * float(index);
    // `speed` is in pixels per second, `gravity` in pixels per second squared.
    const float speed = ui.Dp(34 + 9 * float(index % 5)), fall = ui.Dp(70);
    const glm::vec2 way(speed * std::cos(angle), speed * (0.7f + 0.8f * std::sin(angle)));

    Rect& piece = GetOrAddRect(object).AddChild("paper");
    piece.Place(isStar ? 2.6f : 1.1f, isStar ? 2.6f : 0.7f, 0, 0);
    piece.anchor = {0.5f, 0.5f};
    piece.takesTouch = false;
    piece.Add<Image>(isStar ? "star" : "", isStar ? UiKit::white : papers[index % 4]);
    const double seconds = 1.1 + 0.1 * (index % 4);
    app.loop.Tween(piece, seconds, [=, &piece](double share) {
        const auto time = float(share * seconds);
        piece.position = way * time - glm::vec2(0, fall * time * time / 2);
        piece.rotation = (index % 2 == 0 ? 300.0f : -260.0f) * time;
        piece.alpha = float(std::min(1.0, 4 * (1 - share)));
        if (share == 1) piece.object.Destroy();
    });
}

}  // namespace

Alert& ShowRewardAlert(App& app, std::string content, std::string title) {
    Alert& alert = ShowAlert(app, std::move(content), std::move(title));
    alert.isPersistent = true;
    alert.object.Add<Confetti>();
    return alert;
}
