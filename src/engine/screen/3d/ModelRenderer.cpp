#include "engine/screen/3d/ModelRenderer.h"

#include "engine/anim/Animator.h"
#include "engine/screen/3d/GpuModel.h"
#include "engine/screen/3d/Model.h"
#include "engine/screen/3d/Pose.h"

static Transform& GetOrAddTransform(Object& object) {
    auto* transform = object.Find<Transform>();
    return transform ? *transform : object.Add<Transform>();
}

ModelRenderer::ModelRenderer(Object& object, std::shared_ptr<const GpuModel> gpuModel)
    : Renderable(object), gpuModel(std::move(gpuModel)), transform(GetOrAddTransform(object)) {}

void ModelRenderer::Start() {
    if (!animator) animator = object.Find<Animator>();
}

void ModelRenderer::SetModel(std::shared_ptr<const GpuModel> newModel) {
    gpuModel = std::move(newModel);
    lastPosedFrame = -1;
    if (!boneSockets.empty()) MoveBoneSockets();
}

void ModelRenderer::LateUpdate() {
    if (!boneSockets.empty()) MoveBoneSockets();
}

void ModelRenderer::AddToFrame(VisibleObjects& frame) {
    if (!gpuModel) return;
    ModelInstance& model =
        frame.models.emplace_back(ModelInstance{gpuModel.get(), transform.GetWorldMatrix()});
    model.kind = kind;
    model.flashColour = flashColour;
    model.extraBrightness = extraBrightness;
    model.dissolveHeight = dissolveHeight;
    model.isVisibleBehindProps = isVisibleBehindProps;
    model.canTurnTransparent = canTurnTransparent;
    if (!animator && gpuModel->skeleton.clips.empty()) return;
    UpdateBones();
    model.boneMatrices = ComputeSkinMatrices(gpuModel->skeleton, boneMatrices);
}

void ModelRenderer::UpdateBones() {
    const std::int64_t frame = app.loop.clock.frame;
    if (frame == lastPosedFrame) return;
    lastPosedFrame = frame;
    BonePoses poses = ComputePoses();
    if (const int headIndex = gpuModel->skeleton.FindBoneIndex("head");
        headYaw != 0 && headIndex >= 0)
        poses[headIndex].rotation =
            glm::angleAxis(glm::radians(headYaw), glm::vec3(0, 1, 0)) * poses[headIndex].rotation;
    boneMatrices = ComputeBoneMatrices(gpuModel->skeleton, poses);
    const glm::vec3 modelScale(1 + squashAmount / 2, 1 - squashAmount, 1 + squashAmount / 2);
    const glm::mat4 modelMatrix = glm::scale(glm::translate(glm::mat4(1), offset), modelScale);
    for (glm::mat4& bone : boneMatrices) bone = modelMatrix * bone;
}

BonePoses ModelRenderer::ComputePoses() const {
    const Skeleton& skeleton = gpuModel->skeleton;
    if (animator) return ComputeCurrentPose(skeleton, *animator);
    const AnimationClip* idleClip = skeleton.FindClip("idle");
    if (!idleClip || idleClip->duration <= 0) return GetClipPoses(skeleton, nullptr, 0);
    const double laps = app.loop.clock.time / idleClip->duration;
    return GetClipPoses(skeleton, idleClip, float(laps - std::floor(laps)));
}

Object& ModelRenderer::GetBoneSocket(std::string_view boneName) {
    if (Object* existing = object.Child(boneName)) return *existing;
    Object& socket = object.AddChild(std::string(boneName));
    boneSockets.push_back(&socket.Add<Transform>());
    MoveBoneSockets();
    return socket;
}

void ModelRenderer::MoveBoneSockets() {
    if (!gpuModel) return;
    UpdateBones();
    for (Transform* socket : boneSockets) {
        const int index = gpuModel->skeleton.FindBoneIndex(socket->object.name);
        if (index < 0) continue;
        const glm::mat4& bone = boneMatrices[index];
        const glm::vec3 x(bone[0]), y(bone[1]), z(bone[2]);
        socket->position = glm::vec3(bone[3]);
        socket->scale = {length(x), length(y), length(z)};
        socket->rotation = quat_cast(glm::mat3(normalize(x), normalize(y), normalize(z)));
    }
}
