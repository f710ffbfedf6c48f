#include "game/battle/rooms/view/RoomView.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/rooms/view/RoomMesh.h"

RoomView::RoomView(Object& object, const RoomDefinition& site)
    : Renderable(object), theme(app.Get<RoomThemes>().Get(site)) {
    auto& models = app.Get<Models>();
    std::map<std::string, std::optional<Model>> read;
    const auto load = [&](const std::string& name) -> const Model* {
        auto known = read.find(name);
        if (known == read.end())
            known = read.emplace(name, models.Read(Models::Environment, name)).first;
        return known->second ? &*known->second : nullptr;
    };

    RoomMesh mesh(site, theme, load);
    for (const PlacedPiece& standing : PlanRoom(site)) {
        AddEffects(standing);
        const bool isTile = standing.name.starts_with("level");
        const RoomPiece* piece = app.Get<RoomPieces>().Find(standing.name);
        const Model* model = isTile || (piece && piece->hasNoModel) ? nullptr : load(standing.name);
        if (model && model->skeleton.FindClip("idle"))
            AddMoving(standing, models.Get(Models::Environment, standing.name));
        else if (isTile || model)
            mesh.Add(standing);
    }
    const std::pair<std::vector<Model>*, ModelInstance::Kind> kinds[] = {
        {&mesh.floor, ModelInstance::Ground},
        {&mesh.water, ModelInstance::Water},
        {&mesh.props, ModelInstance::Prop},
        {&mesh.backdrop, ModelInstance::Backdrop}};
    for (const auto& [models, kind] : kinds)
        for (Model& model : *models)
            if (!model.subMeshes.empty())
                blocks.push_back(std::make_unique<Block>(
                    Block{GpuModel(std::move(model),
                                   kind == ModelInstance::Prop ? GpuModel::Prop : GpuModel::Flat),
                          kind}));
    stage.atmosphere = theme.atmosphere;
    AddAmbientEffects(site);
}

// Plays the effect at several places along the room, so that it covers all of it.
void RoomView::AddAmbientEffects(const RoomDefinition& site) {
    constexpr float apart = 14;
    if (theme.ambientEffect.empty()) return;
    const float middle = 1.5f * float(site.grid.Width() - 1), depth = 3 * float(site.grid.Height());
    const int count = std::max(1, int(std::round(depth / apart)));
    for (int i = 0; i < count; ++i)
        PlayEffect(object, theme.ambientEffect,
                   {middle, 0, 1.5f - depth * (float(i) + 0.5f) / float(count)});
}

void RoomView::AddMoving(const PlacedPiece& standing, std::shared_ptr<const GpuModel> shape) {
    Object& piece = object.AddChild(standing.name);
    auto& transform = piece.Add<Transform>(standing.position);
    transform.SetYaw(standing.yaw);
    transform.scale = standing.scale;
    const float top = standing.position.y + standing.scale.y * (shape->middle.y + shape->half.y);
    // ice floes and drifting stones must not cast shadows onto the floor above them
    const bool isBelowFloor = top < 0;
    piece.Add<ModelRenderer>(std::move(shape)).kind =
        isBelowFloor ? ModelInstance::Backdrop : ModelInstance::Prop;
}

void RoomView::AddEffects(const PlacedPiece& standing) {
    const RoomPiece* piece = app.Get<RoomPieces>().Find(standing.name);
    if (!piece) return;
    const bool isEven = standing.scale.x == standing.scale.z;
    for (const PieceEffect& effect : piece->effects) {
        const glm::vec3 place(standing.ToWorld() * glm::vec4(effect.position, 1));
        PlayEffect(object, effect.name, place, standing.yaw + effect.yaw,
                   effect.scale * (isEven ? standing.scale.x : 1));
    }
}

void RoomView::PlayFinalBossDeath(glm::vec3 place, double seconds) {
    // a higher value would make the snow plain white
    static constexpr float dark = 0.42f, bright = 1.1f;
    static constexpr double sinks = 0.15, calms = 1.4;
    Change<float>(app.loop, *this, 1, dark, sinks, [this](float now) { SetBrightness(now); });
    app.loop.Delay(*this, seconds, [this, place] {
        PlayEffect(object, theme.finalBossEffect, place);
        Change<float>(
            app.loop, *this, dark, bright, sinks, [this](float now) { SetBrightness(now); },
            [this] {
                Change<float>(app.loop, *this, bright, 1, calms,
                              [this](float now) { SetBrightness(now); });
            });
    });
}

void RoomView::Dim(double seconds) {
    static constexpr float dusk = 0.62f;
    static constexpr double falls = 0.3, returns = 0.8;
    Change<float>(app.loop, *this, 1, dusk, falls, [this](float now) { SetBrightness(now); });
    app.loop.Delay(*this, seconds, [this] {
        Change<float>(app.loop, *this, dusk, 1, returns, [this](float now) { SetBrightness(now); });
    });
}

void RoomView::SetBrightness(float strength) {
    if (object.parent->IsDestroyed()) return;  // the next room has already set its own atmosphere
    Atmosphere& mood = stage.atmosphere;
    mood.light = theme.atmosphere.light * strength;
    mood.shade = theme.atmosphere.shade * strength;
    mood.skyLow = theme.atmosphere.skyLow * strength;
    mood.skyHigh = theme.atmosphere.skyHigh * strength;
}

void RoomView::Show(StageFrame& frame) {
    for (const auto& block : blocks) {
        ModelInstance& body = frame.models.emplace_back(ModelInstance{&block->shape});
        body.kind = block->kind;
    }
}
