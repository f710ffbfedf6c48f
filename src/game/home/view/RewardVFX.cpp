#include "game/home/view/RewardVFX.h"

#include <numbers>

#include "engine/core/Easing.h"
#include "game/data/StructUser.h"
#include "game/home/view/MainScene.h"
#include "game/ui/view/PlaySFX.h"

// Durations of the animation, in seconds. A reward can consist of several kinds, such as star dust
// and medals. Each kind appears `kindDelay` after the previous one.
static constexpr double kindDelay = 0.5;
static constexpr double arrivalDelay = 1.45, endDelay = 2;
static constexpr double spreadDuration = 0.45, hoverDuration = 0.35, flightDuration = 0.45;

RewardVFX::RewardVFX(Object& object, MainScene& scene, const RunReward& reward, bool isAlreadyShown)
    : Component(object),
      ui(app.Get<UiKit>()),
      scene(scene),
      rect(GetOrAddRect(object)),
      reward(reward) {
    rect.setTransform(ui.screenWidth, ui.screenHeight, 0, 0).acceptsTouches = false;
    if (isAlreadyShown) return;
    scene.home->DelayRewardDisplay(reward);
    scene.status->UpdateStatus();
}

void RewardVFX::Start() { app.loop.Run(*this, Show()); }

Task<> RewardVFX::Show() {
    Home& home = *scene.home;
    co_await NextFrame(app.loop);  // the layout must be complete before positions are read
    if (reward.star > 0)
        EmitParticles({"star", reward.star, scene.status->GetStarDustIcon(),
                       [this] { AnimateStarCounter(); }});
    if (reward.medal > 0) {
        co_await Seconds(app.loop, kindDelay);
        EmitParticles({"medal", reward.medal, home.GetLevelButtonIcon(), [this, &home] {
                           PlaySFX(app, "photo");
                           home.ShowMedalsOfLastBattle();
                       }});
    }
    if (reward.points > 0) {
        co_await Seconds(app.loop, kindDelay);
        EmitParticles({"homeTask", reward.wins, home.GetWinsButtonIcon(), [this, &home] {
                           PlaySFX(app, "photo");
                           home.ShowWinsOfLastBattle();
                       }});
    }
    co_await Seconds(app.loop, endDelay);
    object.Destroy();
}

void RewardVFX::EmitParticles(const ParticleGroup& flight) {
    constexpr int maxParticles = 30;
    PlaySFX(app, "like");
    const int particles = std::clamp(flight.count, 1, maxParticles);
    for (int i = 0; i < particles; ++i) AddParticle(flight, i, particles);
    app.loop.Delay(*this, arrivalDelay, flight.onParticlesArrived);
}

// Adds one particle. It bursts out of the button, hovers for a moment and then flies to its goal.
// Particles leave one after another, in the order of `index`.
void RewardVFX::AddParticle(const ParticleGroup& flight, int index, int particles) {
    const glm::vec2 from = scene.home->MatchButtonPosition();
    const glm::vec2 to = flight.target.GetScreenBox().Middle();
    const float golden = std::numbers::phi_v<float>, fullTurn = 2 * std::numbers::pi_v<float>;
    const float angle = fullTurn * golden * float(index),
                fraction = float(index + 1) / float(particles);
    const float distance = ui.Dp(4 + 10 * std::sqrt(fraction));
    const glm::vec2 burst = from + distance * glm::vec2(std::cos(angle), 0.7f + std::sin(angle));
    const double departureTime = spreadDuration + hoverDuration * fraction;

    Rect& particle = rect.AddChild("particle").Place(3, 3, 0, 0);
    particle.anchor = {0, 0};
    particle.position = from;
    particle.Add<Image>(flight.imageName);
    const double seconds = departureTime + flightDuration;
    app.loop.StartTween(particle, seconds, [=, &particle](double progress) {
        const double now = progress * seconds;
        const auto out = float(EaseOut(std::min(now / spreadDuration, 1.0)));
        const auto home = float(std::max((now - departureTime) / flightDuration, 0.0));
        particle.position = glm::mix(glm::mix(from, burst, out), to, home * home);
        particle.scale = glm::vec2(glm::mix(0.3f, 1.0f, out) * glm::mix(1.0f, 0.7f, home));
        if (progress == 1) particle.object.Destroy();
    });
}

void RewardVFX::AnimateStarCounter() {
    constexpr double step = 0.17;
    const int gained = std::exchange(scene.home->pendingReward.star, 0), third = 3 * gained / 10;
    const int before = app.Get<Data>().me->star - gained;
    PlaySFX(app, "reward");
    scene.status->SetStarNumber(before + third);
    app.loop.Delay(*this, step, [=, this] { scene.status->SetStarNumber(before + 2 * third); });
    app.loop.Delay(*this, 2 * step, [this] { scene.status->UpdateStatus(); });
}

void ShowReward(MainScene& scene, const RunReward& reward, bool isAlreadyShown) {
    scene.app.Get<UiKit>()
        .GetCanvas()
        ->AddChild("RewardVFX")
        .Add<RewardVFX>(scene, reward, isAlreadyShown);
}
