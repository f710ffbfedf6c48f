#include "game/battle/fighters/view/DeathLook.h"

#include "engine/core/Easing.h"
#include "game/battle/enemies/view/BossFall.h"
#include "game/battle/fighters/Character.h"

static constexpr glm::vec4 crystal(0.6f, 0.84f, 1, 0.62f);
static constexpr glm::vec4 golden(1, 0.86f, 0.45f, 0.8f);
static constexpr float grain = 0.8f;  // the edge of what dissolves is as ragged as this

DeathLook::DeathLook(Object& object) : Component(object), figure(*object.Find<Figure>()) {}

void DeathLook::Fall(bool isAnimated) {
    const Character& fighter = *object.Find<Character>();
    if (fighter.IsPlayer())
        AddStatue();
    else
        for (const auto& held : object.Children()) held->SetActive(false);
    app.loop.Stop(falling);
    if (!isAnimated) return Vanish();
    if (fighter.IsBoss()) {
        object.Add<BossFall>(*this);
        return;
    }
    falling = Change<float>(
        app.loop, *this, 0, fighter.Height() + grain, fighter.FallSeconds(),
        [this](float now) { figure.gone = now; }, [this] { Vanish(); });
}

void DeathLook::Dissolve(double seconds) {
    if (!figure.GetShape()) return;
    const Shape& shape = *figure.GetShape();
    const Transform& transform = *object.Find<Transform>();
    const float middle = transform.WorldPosition().y + shape.middle.y * transform.scale.y;
    const float half = shape.half.y * transform.scale.y;
    falling = Change<float>(
        app.loop, *this, std::max(middle - half, 0.0f), middle + half + grain, seconds,
        [this](float now) { figure.gone = now; }, [this] { Vanish(); },
        [](double share) { return share * share; });  // its head looks on for long
}

// Its shadow too.
void DeathLook::Vanish() {
    body = figure.GetShape();
    figure.SetShape(nullptr);
}

void DeathLook::Wake() {
    if (statue) statue->Find<Figure>()->flash = golden;
}

void DeathLook::Rise() {
    app.loop.Stop(falling);
    figure.gone = -1;
    if (body) figure.SetShape(std::exchange(body, nullptr));
    if (statue) statue->Destroy();
    statue = {};
}

void DeathLook::Dress() {
    if (!statue) return;
    statue->Find<Figure>()->SetShape(figure.GetShape());
    if (body) Vanish();
}

void DeathLook::AddStatue() {
    if (statue) return;
    statue = object.AddChild("CombineMerge");
    Figure& stone = statue->Add<Figure>(figure.GetShape());
    stone.animator = figure.animator;
    stone.lift = figure.lift;
    stone.flash = crystal;
}
