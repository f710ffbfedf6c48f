#pragma once
#include "engine/screen/3d/Stage.h"

class Animator;
struct BonePose;

// Shows a 3D model at the position of its object's Transform. An Animator moves it: normally the
// one of the same object, but another one can be set. Without an Animator, the model repeats its
// clip `idle`.
class ModelRenderer final : public Renderable {
public:
    explicit ModelRenderer(Object& object, std::shared_ptr<const GpuModel> gpuModel = nullptr);

    void Start() override;
    void LateUpdate() override;
    void AddToFrame(VisibleObjects& frame) override;

    void SetModel(std::shared_ptr<const GpuModel> newModel);  // null: shows nothing
    const std::shared_ptr<const GpuModel>& GetModel() const { return gpuModel; }

    // Returns a child object that moves with this bone, for example for something that a hand
    // holds. Creates it if it does not exist.
    Object& GetBoneSocket(std::string_view boneName);

    WeakRef<const Animator> animator;
    ModelInstance::Kind kind = ModelInstance::Actor;  // decides about outline and shadow
    // Moves the model, for example a rider up into the saddle. Like `squashAmount`, this only works
    // if there is an Animator or the model has clips.
    glm::vec3 offset{0};
    float squashAmount = 0;  // how much lower and wider the model is; 0: normal
    // Degrees by which the head is turned to the side, in addition to the animation.
    float headYaw = 0;
    glm::vec4 flashColour{0};  // colours the model, for example after a hit; alpha: strength
    float extraBrightness = 0;
    // Height above the floor up to which the model is dissolved. Below 0: not at all.
    float dissolveHeight = -1;
    // True: props, and models with `canTurnTransparent`, turn half transparent where they hide this
    // model.
    bool isVisibleBehindProps = false;
    bool canTurnTransparent = false;

private:
    void UpdateBones();
    std::vector<BonePose> ComputePoses() const;
    void MoveBoneSockets();

    std::shared_ptr<const GpuModel> gpuModel;
    const Transform& transform;
    std::int64_t lastPosedFrame = -1;     // the frame in which `boneMatrices` was computed
    std::vector<glm::mat4> boneMatrices;  // current matrix of each bone in the model's coordinates
    std::vector<Transform*> boneSockets;
};
