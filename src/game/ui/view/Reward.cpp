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
    void ThrowConfettiPiece(int index);
    const UiKit& ui;
};

void Confetti::Start() {
    PlaySFX(app, "reward");
    constexpr int pieceCount = 36;
    for (int i = 0; i < pieceCount; ++i) ThrowConfettiPiece(i);
}

// Throws one piece of confetti from the middle of the screen, and lets it fall.
void Confetti::ThrowConfettiPiece(int index) {
    static constexpr Color paperColors[] = {UiKit::yellowDeep, UiKit::purple, UiKit::blue,
                                            UiKit::red};
    constexpr float goldenRatio = std::numbers::phi_v<float>,
                    fullCircle = 2 * std::numbers::pi_v<float>;
    const bool isStar = index % 3 == 0;
    const float angle = fullCircle * goldenRatio * float(index);
    // `speed` is in pixels per second, `gravity` in pixels per second squared.
    const float speed = ui.Dp(34 + 9 * float(index % 5)), gravity = ui.Dp(70);
    const glm::vec2 velocity(speed * std::cos(angle), speed * (0.7f + 0.8f * std::sin(angle)));

    Rect& piece = GetOrAddRect(object).AddChild("paper");
    piece.Place(isStar ? 2.6f : 1.1f, isStar ? 2.6f : 0.7f, 0, 0);
    piece.anchor = {0.5f, 0.5f};
    piece.acceptsTouches = false;
    piece.Add<Image>(isStar ? "star" : "", isStar ? UiKit::white : paperColors[index % 4]);
    const double seconds = 1.1 + 0.1 * (index % 4);
    app.loop.StartTween(piece, seconds, [=, &piece](double progress) {
        const auto time = float(progress * seconds);
        piece.position = velocity * time - glm::vec2(0, gravity * time * time / 2);
        piece.rotation = (index % 2 == 0 ? 300.0f : -260.0f) * time;
        piece.alpha = float(std::min(1.0, 4 * (1 - progress)));
        if (progress == 1) piece.object.Destroy();
    });
}

}  // namespace

Alert& ShowRewardAlert(App& app, std::string content, std::string title) {
    Alert& alert = ShowAlert(app, std::move(content), std::move(title));
    alert.staysOpenOnCloseAll = true;
    alert.object.Add<Confetti>();
    return alert;
}
