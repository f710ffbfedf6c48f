#include "game/battle/rooms/view/RoomView.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/GpuModel.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "engine/screen/3d/Models.h"
#include "engine/screen/3d/RunningEffect.h"
#include "game/battle/rooms/view/RoomMesh.h"

RoomView::RoomView(Object& object, const RoomDefinition& definition)
    : Renderable(object), theme(app.Get<RoomThemes>().Get(definition)) {
    auto& models = app.Get<Models>();
    std::map<std::string, std::optional<Model>> loadedModels;
    const auto load = [&](const std::string& name) -> const Model* {
        auto entry = loadedModels.find(name);
        if (entry == loadedModels.end())
            entry = loadedModels.emplace(name, models.Read(Models::Environment, name)).first;
        return entry->second ? &*entry->second : nullptr;
    };

    RoomMesh mesh(definition, theme, load);
    for (const PlacedRoomPiece& placedPiece : PlanRoom(definition)) {
        AddEffects(placedPiece);
        const bool isTile = placedPiece.name.starts_with("level");
        const RoomPiece* piece = app.Get<RoomPieces>().Find(placedPiece.name);
        const Model* model =
            isTile || (piece && piece->hasNoModel) ? nullptr : load(placedPiece.name);
        if (model && model->skeleton.FindClip("idle"))
            AddAnimatedPiece(placedPiece, models.Get(Models::Environment, placedPiece.name));
        else if (isTile || model)
            mesh.AddRoomPiece(placedPiece);
    }
    const std::pair<std::vector<Model>*, ModelInstance::Kind> kinds[] = {
        {&mesh.floor, ModelInstance::Ground},
        {&mesh.water, ModelInstance::Water},
        {&mesh.props, ModelInstance::Prop},
        {&mesh.backdrop, ModelInstance::Backdrop}};
    for (const auto& [models, kind] : kinds)
        for (Model& model : *models)
            if (!model.subMeshes.empty())
                modelBlocks.push_back(std::make_unique<ModelBlock>(ModelBlock{
                    GpuModel(std::move(model),
                             kind == ModelInstance::Prop ? GpuModel::Prop : GpuModel::FlatSurface),
                    kind}));
    stage.atmosphere = theme.atmosphere;
    AddAmbientEffects(definition);
}

// Plays the effect at several places along the room, so that it covers all of it.
void RoomView::AddAmbientEffects(const RoomDefinition& definition) {
    constexpr float spacing = 14;
    if (theme.ambientEffect.empty()) return;
    const float middle = 1.5f * float(definition.grid.GetColumnCount() - 1),
                depth = 3 * float(definition.grid.GetRowCount());
    const int count = std::max(1, int(std::round(depth / spacing)));
    for (int i = 0; i < count; ++i)
        PlayEffect(object, theme.ambientEffect,
                   {middle, 0, 1.5f - depth * (float(i) + 0.5f) / float(count)});
}

void RoomView::AddAnimatedPiece(const PlacedRoomPiece& placedPiece,
                                std::shared_ptr<const GpuModel> model) {
    Object& piece = object.AddChild(placedPiece.name);
    auto& transform = piece.Add<Transform>(placedPiece.position);
    transform.SetYaw(placedPiece.yaw);
    transform.scale = placedPiece.scale;
    const float topHeight =
        placedPiece.position.y + placedPiece.scale.y * (model->middle.y + model->halfSize.y);
    // ice floes and drifting stones must not cast shadows onto the floor above them
    const bool isBelowFloor = topHeight < 0;
    piece.Add<ModelRenderer>(std::move(model)).kind =
        isBelowFloor ? ModelInstance::Backdrop : ModelInstance::Prop;
}

void RoomView::AddEffects(const PlacedRoomPiece& placedPiece) {
    const RoomPiece* piece = app.Get<RoomPieces>().Find(placedPiece.name);
    if (!piece) return;
    const bool isUniformlyScaled = placedPiece.scale.x == placedPiece.scale.z;
    for (const PieceEffect& effect : piece->effects) {
        const glm::vec3 position(placedPiece.GetWorldMatrix() * glm::vec4(effect.position, 1));
        PlayEffect(object, effect.name, position, placedPiece.yaw + effect.yaw,
                   effect.scale * (isUniformlyScaled ? placedPiece.scale.x : 1));
    }
}

void RoomView::PlayFinalBossDeath(glm::vec3 position, double seconds) {
    // Factors for the brightness of the room: first it is dark, then it is briefly brighter than
    // usual. With a higher `peakBrightness`, snow would be plain white.
    static constexpr float darkBrightness = 0.42f, peakBrightness = 1.1f;
    static constexpr double fadeSeconds = 0.15, recoverySeconds = 1.4;
    AnimateValue<float>(app.loop, *this, 1, darkBrightness, fadeSeconds,
                        [this](float brightness) { SetRoomBrightness(brightness); });
    app.loop.Delay(*this, seconds, [this, position] {
        PlayEffect(object, theme.finalBossEffect, position);
        AnimateValue<float>(
            app.loop, *this, darkBrightness, peakBrightness, fadeSeconds,
            [this](float brightness) { SetRoomBrightness(brightness); },
            [this] {
                AnimateValue<float>(app.loop, *this, peakBrightness, 1, recoverySeconds,
                                    [this](float brightness) { SetRoomBrightness(brightness); });
            });
    });
}

void RoomView::DimRoom(double seconds) {
    static constexpr float dimmedBrightness = 0.62f;
    static constexpr double fadeSeconds = 0.3, recoverySeconds = 0.8;
    AnimateValue<float>(app.loop, *this, 1, dimmedBrightness, fadeSeconds,
                        [this](float brightness) { SetRoomBrightness(brightness); });
    app.loop.Delay(*this, seconds, [this] {
        AnimateValue<float>(app.loop, *this, dimmedBrightness, 1, recoverySeconds,
                            [this](float brightness) { SetRoomBrightness(brightness); });
    });
}

void RoomView::SetRoomBrightness(float brightness) {
    if (object.parent->IsDestroyed()) return;  // the next room has already set its own atmosphere
    Atmosphere& atmosphere = stage.atmosphere;
    atmosphere.lightColour = theme.atmosphere.lightColour * brightness;
    atmosphere.shadeColour = theme.atmosphere.shadeColour * brightness;
    atmosphere.skyBottomColour = theme.atmosphere.skyBottomColour * brightness;
    atmosphere.skyTopColour = theme.atmosphere.skyTopColour * brightness;
}

void RoomView::AddToFrame(VisibleObjects& frame) {
    for (const auto& block : modelBlocks) {
        ModelInstance& instance = frame.models.emplace_back(ModelInstance{&block->model});
        instance.kind = block->kind;
    }
}
