#include "game/battle/rooms/view/RoomView.h"

#include "engine/core/Easing.h"
#include "engine/screen/stage/Figure.h"
#include "engine/screen/stage/RunningEffect.h"
#include "game/battle/rooms/view/RoomMesh.h"

RoomView::RoomView(Object& object, const RoomSite& site)
    : OnStage(object), look(app.Get<RoomLooks>().Get(site)) {
    auto& models = app.Get<Models>();
    std::map<std::string, std::optional<Model>> read;
    const auto load = [&](const std::string& name) -> const Model* {
        auto known = read.find(name);
        if (known == read.end())
            known = read.emplace(name, models.Read(Models::Environment, name)).first;
        return known->second ? &*known->second : nullptr;
    };

    RoomMesh mesh(site, look, load);
    for (const StandingPiece& standing : PlanRoom(site)) {
        AddEffects(standing);
        const bool isTile = standing.name.starts_with("level");
        const RoomPiece* piece = app.Get<RoomPieces>().Find(standing.name);
        const Model* model = isTile || (piece && piece->isUnseen) ? nullptr : load(standing.name);
        if (model && model->skeleton.FindClip("idle"))
            AddMoving(standing, models.Get(Models::Environment, standing.name));
        else if (isTile || model)
            mesh.Add(standing);
    }
    const std::pair<std::vector<Model>*, Body::Kind> kinds[] = {{&mesh.floor, Body::Ground},
                                                                {&mesh.water, Body::Water},
                                                                {&mesh.props, Body::Prop},
                                                                {&mesh.backdrop, Body::Backdrop}};
    for (const auto& [models, kind] : kinds)
        for (Model& model : *models)
            if (!model.pieces.empty())
                blocks.push_back(std::make_unique<Block>(
                    Block{Shape(std::move(model), kind == Body::Prop ? Shape::Prop : Shape::Flat),
                          kind}));
    stage.mood = look.mood;
    AddAir(site);
}

// In several places, as far as the room reaches.
void RoomView::AddAir(const RoomSite& site) {
    constexpr float apart = 14;
    if (look.air.empty()) return;
    const float middle = 1.5f * float(site.grid.Width() - 1), depth = 3 * float(site.grid.Height());
    const int count = std::max(1, int(std::round(depth / apart)));
    for (int i = 0; i < count; ++i)
        PlayEffect(object, look.air, {middle, 0, 1.5f - depth * (float(i) + 0.5f) / float(count)});
}

void RoomView::AddMoving(const StandingPiece& standing, std::shared_ptr<const Shape> shape) {
    Object& piece = object.AddChild(standing.name);
    auto& transform = piece.Add<Transform>(standing.place);
    transform.SetYaw(standing.yaw);
    transform.scale = standing.scale;
    const float top = standing.place.y + standing.scale.y * (shape->middle.y + shape->half.y);
    const bool isBelowFloor = top < 0;  // floes and drifting stones: no shadows fall upward
    piece.Add<Figure>(std::move(shape)).kind = isBelowFloor ? Body::Backdrop : Body::Prop;
}

void RoomView::AddEffects(const StandingPiece& standing) {
    const RoomPiece* piece = app.Get<RoomPieces>().Find(standing.name);
    if (!piece) return;
    const bool isEven = standing.scale.x == standing.scale.z;
    for (const PieceEffect& effect : piece->effects) {
        const glm::vec3 place(standing.ToWorld() * glm::vec4(effect.place, 1));
        PlayEffect(object, effect.name, place, standing.yaw + effect.yaw,
                   effect.scale * (isEven ? standing.scale.x : 1));
    }
}

void RoomView::Answer(glm::vec3 place, double seconds) {
    static constexpr float dark = 0.42f, bright = 1.1f;  // snow would be lost in more
    static constexpr double sinks = 0.15, calms = 1.4;
    Change<float>(app.loop, *this, 1, dark, sinks, [this](float now) { Light(now); });
    app.loop.Delay(*this, seconds, [this, place] {
        PlayEffect(object, look.answer, place);
        Change<float>(
            app.loop, *this, dark, bright, sinks, [this](float now) { Light(now); },
            [this] {
                Change<float>(app.loop, *this, bright, 1, calms, [this](float now) { Light(now); });
            });
    });
}

void RoomView::Dim(double seconds) {
    static constexpr float dusk = 0.62f;
    static constexpr double falls = 0.3, returns = 0.8;
    Change<float>(app.loop, *this, 1, dusk, falls, [this](float now) { Light(now); });
    app.loop.Delay(*this, seconds, [this] {
        Change<float>(app.loop, *this, dusk, 1, returns, [this](float now) { Light(now); });
    });
}

void RoomView::Light(float strength) {
    if (object.parent->IsDestroyed()) return;  // the next room has given the stage its own
    Mood& mood = stage.mood;
    mood.light = look.mood.light * strength;
    mood.shade = look.mood.shade * strength;
    mood.skyLow = look.mood.skyLow * strength;
    mood.skyHigh = look.mood.skyHigh * strength;
}

void RoomView::Show(StageFrame& frame) {
    for (const auto& block : blocks) {
        Body& body = frame.bodies.emplace_back(Body{&block->shape});
        body.kind = block->kind;
    }
}
