#include "game/battle/fighters/view/DeathView.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/GpuModel.h"
#include "game/battle/fighters/Character.h"
#include "game/battle/fighters/view/BossDeathView.h"

static constexpr glm::vec4 crystalColour(0.6f, 0.84f, 1, 0.62f);
static constexpr glm::vec4 revivalColour(1, 0.86f, 0.45f, 0.8f);
// Height of the ragged edge of a body that dissolves, in units.
static constexpr float dissolveEdgeHeight = 0.8f;

DeathView::DeathView(Object& object) : Component(object), figure(*object.Find<ModelRenderer>()) {}

void DeathView::PlayDeath(bool isAnimated) {
    const Character& fighter = *object.Find<Character>();
    if (fighter.IsPlayer())
        AddStatueOfDeadPlayer();
    else
        for (const auto& child : object.Children()) child->SetActive(false);
    app.loop.Stop(deathTween);
    if (!isAnimated) return HideBody();
    if (fighter.IsBoss()) {
        object.Add<BossDeathView>(*this);
        return;
    }
    deathTween = AnimateValue<float>(
        app.loop, *this, 0, fighter.GetHeight() + dissolveEdgeHeight, fighter.GetDissolveSeconds(),
        [this](float now) { figure.dissolveHeight = now; }, [this] { HideBody(); });
}

void DeathView::Dissolve(double seconds) {
    if (!figure.GetModel()) return;
    const GpuModel& shape = *figure.GetModel();
    const Transform& transform = *object.Find<Transform>();
    const float centreHeight = transform.WorldPosition().y + shape.middle.y * transform.scale.y;
    const float halfHeight = shape.halfSize.y * transform.scale.y;
    // The body dissolves from the feet up, slowly at first, so that the head is visible longer.
    deathTween = AnimateValue<float>(
        app.loop, *this, std::max(centreHeight - halfHeight, 0.0f),
        centreHeight + halfHeight + dissolveEdgeHeight, seconds,
        [this](float now) { figure.dissolveHeight = now; }, [this] { HideBody(); },
        [](double progress) { return progress * progress; });
}

// Hides the body together with its shadow.
void DeathView::HideBody() {
    hiddenModel = figure.GetModel();
    figure.SetModel(nullptr);
}

void DeathView::ShowReviving() {
    if (statue) statue->Find<ModelRenderer>()->flashColour = revivalColour;
}

void DeathView::Revive() {
    app.loop.Stop(deathTween);
    figure.dissolveHeight = -1;
    if (hiddenModel) figure.SetModel(std::exchange(hiddenModel, nullptr));
    if (statue) statue->Destroy();
    statue = {};
}

void DeathView::UpdateStatueOfDeadPlayer() {
    if (!statue) return;
    statue->Find<ModelRenderer>()->SetModel(figure.GetModel());
    if (hiddenModel) HideBody();
}

void DeathView::AddStatueOfDeadPlayer() {
    if (statue) return;
    statue = object.AddChild("CombineMerge");
    ModelRenderer& statueRenderer = statue->Add<ModelRenderer>(figure.GetModel());
    statueRenderer.animator = figure.animator;
    statueRenderer.offset = figure.offset;
    statueRenderer.flashColour = crystalColour;
}
