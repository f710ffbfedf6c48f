#include "engine/screen/stage/Figure.h"

static Transform& TransformOf(Object& object) {
    auto* transform = object.Find<Transform>();
    return transform ? *transform : object.Add<Transform>();
}

Figure::Figure(Object& object, std::shared_ptr<const Shape> shape)
    : OnStage(object), shape(std::move(shape)), transform(TransformOf(object)) {}

void Figure::Start() {
    if (!animator) animator = object.Find<Animator>();
}

void Figure::HoldBy(Figure& figure, std::string_view bone) {
    holder = figure;
    holdingBone = bone;
}

void Figure::Show(StageFrame& frame) {
    if (!shape) return;
    Body& body = frame.bodies.emplace_back(Body{shape.get(), Place()});
    body.kind = kind;
    body.flash = flash;
    body.gone = gone;
    bones.clear();
    const bool isStill = !animator && shape->skeleton.clips.empty();
    bones = PlaceBones(shape->skeleton, Pose());
    if (!isStill) body.bones = SkinMatrices(shape->skeleton, bones);
}

BonePoses Figure::Pose() const {
    if (animator) return CurrentPose(shape->skeleton, *animator);
    const Clip* idle = shape->skeleton.FindClip("idle");
    if (!idle || idle->length <= 0) return SampleClip(shape->skeleton, nullptr, 0);
    const double laps = app.loop.clock.time / idle->length;
    return SampleClip(shape->skeleton, idle, float(laps - std::floor(laps)));
}

glm::mat4 Figure::Place() const {
    if (!holder) return transform.ToWorld();
    const glm::mat4 own = glm::inverse(holder->transform.ToWorld()) * transform.ToWorld();
    return holder->PlaceOf(holdingBone) * own;
}

glm::mat4 Figure::PlaceOf(std::string_view bone) const {
    const int index = shape ? shape->skeleton.FindBone(bone) : -1;
    const glm::mat4 place = Place();
    return index >= 0 && index < int(bones.size()) ? place * bones[index] : place;
}
