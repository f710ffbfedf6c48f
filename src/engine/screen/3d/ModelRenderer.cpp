#include "engine/screen/3d/ModelRenderer.h"

static Transform& TransformOf(Object& object) {
    auto* transform = object.Find<Transform>();
    return transform ? *transform : object.Add<Transform>();
}

ModelRenderer::ModelRenderer(Object& object, std::shared_ptr<const GpuModel> shape)
    : Renderable(object), shape(std::move(shape)), transform(TransformOf(object)) {}

void ModelRenderer::Start() {
    if (!animator) animator = object.Find<Animator>();
}

void ModelRenderer::SetShape(std::shared_ptr<const GpuModel> next) {
    shape = std::move(next);
    posedIn = -1;
    if (!sockets.empty()) MoveSlots();
}

void ModelRenderer::LateUpdate() {
    if (!sockets.empty()) MoveSlots();
}

void ModelRenderer::Show(StageFrame& frame) {
    if (!shape) return;
    ModelInstance& body =
        frame.models.emplace_back(ModelInstance{shape.get(), transform.ToWorld()});
    body.kind = kind;
    body.flash = flash;
    body.highlight = highlight;
    body.dissolveHeight = dissolveHeight;
    body.isVisibleBehindProps = isVisibleBehindProps;
    body.isSeeThrough = isSeeThrough;
    if (!animator && shape->skeleton.clips.empty()) return;
    Pose();
    body.bones = SkinMatrices(shape->skeleton, bones);
}

void ModelRenderer::Pose() {
    const std::int64_t frame = app.loop.clock.frame;
    if (frame == posedIn) return;
    posedIn = frame;
    BonePoses poses = CurrentPoses();
    if (const int head = shape->skeleton.FindBone("head"); headYaw != 0 && head >= 0)
        poses[head].turn =
            glm::angleAxis(glm::radians(headYaw), glm::vec3(0, 1, 0)) * poses[head].turn;
    bones = PlaceBones(shape->skeleton, poses);
    const glm::vec3 size(1 + squash / 2, 1 - squash, 1 + squash / 2);
    const glm::mat4 body = glm::scale(glm::translate(glm::mat4(1), lift), size);
    for (glm::mat4& bone : bones) bone = body * bone;
}

BonePoses ModelRenderer::CurrentPoses() const {
    const Skeleton& skeleton = shape->skeleton;
    if (animator) return CurrentPose(skeleton, *animator);
    const Clip* idle = skeleton.FindClip("idle");
    if (!idle || idle->length <= 0) return SampleClip(skeleton, nullptr, 0);
    const double laps = app.loop.clock.time / idle->length;
    return SampleClip(skeleton, idle, float(laps - std::floor(laps)));
}

Object& ModelRenderer::BoneSocket(std::string_view bone) {
    if (Object* known = object.Child(bone)) return *known;
    Object& slot = object.AddChild(std::string(bone));
    sockets.push_back(&slot.Add<Transform>());
    MoveSlots();
    return slot;
}

void ModelRenderer::MoveSlots() {
    if (!shape) return;
    Pose();
    for (Transform* slot : sockets) {
        const int index = shape->skeleton.FindBone(slot->object.name);
        if (index < 0) continue;
        const glm::mat4& bone = bones[index];
        const glm::vec3 x(bone[0]), y(bone[1]), z(bone[2]);
        slot->position = glm::vec3(bone[3]);
        slot->scale = {length(x), length(y), length(z)};
        slot->rotation = quat_cast(glm::mat3(normalize(x), normalize(y), normalize(z)));
    }
}
