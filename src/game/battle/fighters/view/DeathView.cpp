#include "game/battle/fighters/view/DeathView.h"

#include "engine/core/Easing.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/view/BossDeathView.h"

static constexpr glm::vec4 crystal(0.6f, 0.84f, 1, 0.62f);
static constexpr glm::vec4 golden(1, 0.86f, 0.45f, 0.8f);
static constexpr float grain = 0.8f;  // units; height of the ragged edge of a body that dissolves

DeathView::DeathView(Object& object) : Component(object), figure(*object.Find<ModelRenderer>()) {}

void DeathView::PlayDeath(bool isAnimated) {
    const Character& fighter = *object.Find<Character>();
    if (fighter.IsPlayer())
        AddStatue();
    else
        for (const auto& held : object.Children()) held->SetActive(false);
    app.loop.Stop(deathTween);
    if (!isAnimated) return Vanish();
    if (fighter.IsBoss()) {
        object.Add<BossDeathView>(*this);
        return;
    }
    deathTween = Change<float>(
        app.loop, *this, 0, fighter.Height() + grain, fighter.DissolveSeconds(),
        [this](float now) { figure.dissolveHeight = now; }, [this] { Vanish(); });
}

void DeathView::Dissolve(double seconds) {
    if (!figure.GetShape()) return;
    const GpuModel& shape = *figure.GetShape();
    const Transform& transform = *object.Find<Transform>();
    const float middle = transform.WorldPosition().y + shape.middle.y * transform.scale.y;
    const float half = shape.half.y * transform.scale.y;
    deathTween = Change<float>(
        app.loop, *this, std::max(middle - half, 0.0f), middle + half + grain, seconds,
        [this](float now) { figure.dissolveHeight = now; }, [this] { Vanish(); },
        [](double share) { return share * share; });  // starts slowly: the head stays longer
}

// Hides the body together with its shadow.
void DeathView::Vanish() {
    hiddenShape = figure.GetShape();
    figure.SetShape(nullptr);
}

void DeathView::ShowReviving() {
    if (statue) statue->Find<ModelRenderer>()->flash = golden;
}

void DeathView::Revive() {
    app.loop.Stop(deathTween);
    figure.dissolveHeight = -1;
    if (hiddenShape) figure.SetShape(std::exchange(hiddenShape, nullptr));
    if (statue) statue->Destroy();
    statue = {};
}

void DeathView::UpdateStatue() {
    if (!statue) return;
    statue->Find<ModelRenderer>()->SetShape(figure.GetShape());
    if (hiddenShape) Vanish();
}

void DeathView::AddStatue() {
    if (statue) return;
    statue = object.AddChild("CombineMerge");
    ModelRenderer& stone = statue->Add<ModelRenderer>(figure.GetShape());
    stone.animator = figure.animator;
    stone.lift = figure.lift;
    stone.flash = crystal;
}
