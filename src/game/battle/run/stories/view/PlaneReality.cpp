#include "game/battle/run/stories/view/PlaneReality.h"

#include <algorithm>

#include "engine/core/Easing.h"
#include "engine/screen/sound/Audio.h"
#include "engine/screen/stage/Figure.h"
#include "engine/screen/stage/Models.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"

// Units. Behind the place where the road ends for the player they lie farther down the screen.
static constexpr float depth = -12, ahead = -12, aheadAtEnd = -25.32f, endsAt = 40;
static constexpr float apart = 8.4f, first = -2;
static constexpr float swing = 0.3f;

static float PlaceZ(float x) { return x >= endsAt ? aheadAtEnd : ahead; }

PlaneReality::PlaneReality(Object& object) : Component(object), fighters(app.Get<Fighters>()) {
    for (std::size_t i = 0; i < pods.size(); ++i) {
        Object& pod = object.AddChild("Pods");
        pod.Add<Transform>(glm::vec3(first + apart * float(i), depth, ahead));
        pods[i] = &pod.Add<Figure>(app.Get<Models>().Get(Models::Environment, "Pods"));
        pods[i]->kind = Body::Prop;
    }
}

Transform& PlaneReality::Outermost(bool isLeft) const {
    const auto placeOf = [](const Figure* pod) {
        return pod->object.Find<Transform>()->position.x;
    };
    const auto [left, right] = std::ranges::minmax_element(pods, {}, placeOf);
    return *(*(isLeft ? left : right))->object.Find<Transform>();
}

void PlaneReality::Update() {
    const double time = app.loop.clock.time;
    for (std::size_t i = 0; i < pods.size(); ++i)
        pods[i]->lift.y = swing * float(std::sin(0.8 * time + 2.1 * double(i)));

    const Player* me = fighters.Me();
    if (!me) return;
    const int now = int(std::floor((me->transform.WorldPosition().x + 5.5f) / 8 - 1));
    if (now == area) return;
    Transform& pod = Outermost(now > area);
    pod.position.x += (now > area ? 1 : -1) * apart * float(pods.size());
    pod.position.z = PlaceZ(pod.position.x);
    area = now;
}

void PlaneReality::HaveNightmare() {
    app.Get<Audio>().PlayShort("dark8", AssetGroups::UIType::BATTLE);
    app.loop.Tween(*this, 6, [pod = pods[0]](double share) {  // it comes and goes three times
        const double strength = std::pow(std::sin(share * 3 * std::numbers::pi), 2);
        pod->flash = glm::vec4(1, 0.16f, 0.1f, 0.85f * float(strength));
    });
}
