#include "game/home/view/RewardVFX.h"

#include <numbers>

#include "engine/core/Easing.h"
#include "game/home/view/MainScene.h"
#include "game/ui/view/PlaySFX.h"

// Durations in seconds.
static constexpr double between = 0.5;  // between two kinds of rewards
static constexpr double untilArrival = 1.45, untilEnd = 2;
static constexpr double spreading = 0.45, hovering = 0.35, flying = 0.45;

RewardVFX::RewardVFX(Object& object, MainScene& scene, const RunReward& reward, bool isAlreadyShown)
    : Component(object),
      ui(app.Get<UiKit>()),
      scene(scene),
      rect(GetOrAddRect(object)),
      reward(reward) {
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0).takesTouch = false;
    if (isAlreadyShown) return;
    scene.home->HoldBackReward(reward);
    scene.status->UpdateStatus();
}

void RewardVFX::Start() { app.loop.Run(*this, Show()); }

Task<> RewardVFX::Show() {
    Home& home = *scene.home;
    co_await NextFrame(app.loop);  // the layout must be complete before positions are read
    if (reward.star > 0)
        Fly({"star", reward.star, scene.status->StarIcon(), [this] { CountStars(); }});
    if (reward.medal > 0) {
        co_await Seconds(app.loop, between);
        Fly({"medal", reward.medal, home.LevelIcon(), [this, &home] {
                 PlaySFX(app, "photo");
                 home.ShowPendingMedals();
             }});
    }
    if (reward.points > 0) {
        co_await Seconds(app.loop, between);
        Fly({"homeTask", reward.wins, home.TaskIcon(), [this, &home] {
                 PlaySFX(app, "photo");
                 home.ShowPendingWins();
             }});
    }
    co_await Seconds(app.loop, untilEnd);
    object.Destroy();
}

void RewardVFX::Fly(const Flight& flight) {
    constexpr int mostParticles = 30;
    PlaySFX(app, "like");
    const int particles = std::clamp(flight.count, 1, mostParticles);
    for (int i = 0; i < particles; ++i) AddParticle(flight, i, particles);
    app.loop.Delay(*this, untilArrival, flight.arrive);
}

// Adds one particle. It bursts out of the button, hovers for a moment and then flies to its goal.
// Particles leave one after another, in the order of `index`.
void RewardVFX::AddParticle(const Flight& flight, int index, int particles) {
    const glm::vec2 from = scene.home->MatchButtonPlace();
    const glm::vec2 to = flight.goal.ScreenBox().Middle();
    const float golden = std::numbers::phi_v<float>, turn = 2 * std::numbers::pi_v<float>;
    const float angle = turn * golden * float(index), share = float(index + 1) / float(particles);
    const float reach = ui.Dp(4 + 10 * std::sqrt(share));
    const glm::vec2 burst = from + reach * glm::vec2(std::cos(angle), 0.7f + std::sin(angle));
    const double leaves = spreading + hovering * share;

    Rect& particle = rect.AddChild("particle").Place(3, 3, 0, 0);
    particle.anchor = {0, 0};
    particle.position = from;
    particle.Add<Image>(flight.picture);
    const double seconds = leaves + flying;
    app.loop.Tween(particle, seconds, [=, &particle](double passed) {
        const double now = passed * seconds;
        const auto out = float(EaseOut(std::min(now / spreading, 1.0)));
        const auto home = float(std::max((now - leaves) / flying, 0.0));
        particle.position = glm::mix(glm::mix(from, burst, out), to, home * home);
        particle.scale = glm::vec2(glm::mix(0.3f, 1.0f, out) * glm::mix(1.0f, 0.7f, home));
        if (passed == 1) particle.object.Destroy();
    });
}

// Increases the counter for star dust in three steps.
void RewardVFX::CountStars() {
    constexpr double step = 0.17;
    const int gained = std::exchange(scene.home->pendingReward.star, 0), third = 3 * gained / 10;
    const int before = app.Get<Data>().me->star - gained;
    PlaySFX(app, "reward");
    scene.status->SetStarNumber(before + third);
    app.loop.Delay(*this, step, [=, this] { scene.status->SetStarNumber(before + 2 * third); });
    app.loop.Delay(*this, 2 * step, [this] { scene.status->UpdateStatus(); });
}

void ShowReward(MainScene& home, const RunReward& reward, bool isSeen) {
    home.app.Get<UiKit>().GetCanvas()->AddChild("RewardVFX").Add<RewardVFX>(home, reward, isSeen);
}
