#pragma once
#include "engine/screen/3d/Pose.h"
#include "engine/screen/3d/Stage.h"

// Shows a 3D model at the position of its object's Transform. An Animator moves it: normally the
// one of the same object, but another one can be set, as for a reflection. Without an Animator, the
// model repeats its clip `idle`.
class ModelRenderer final : public Renderable {
public:
    explicit ModelRenderer(Object& object, std::shared_ptr<const GpuModel> shape = nullptr);

    void Start() override;
    void LateUpdate() override;
    void Show(StageFrame& frame) override;

    void SetShape(std::shared_ptr<const GpuModel> next);  // null: shows nothing
    const std::shared_ptr<const GpuModel>& GetShape() const { return shape; }

    // Returns a child object that moves with this bone, for example for something that a hand
    // holds. Creates it if it does not exist.
    Object& BoneSocket(std::string_view bone);

    WeakRef<const Animator> animator;
    ModelInstance::Kind kind = ModelInstance::Actor;
    glm::vec3 lift{0};   // offset from the position of the object, such as up to a saddle
    float squash = 0;    // how much lower and wider the model is; 0: normal
    float headYaw = 0;   // degrees by which the head is turned to the side, in addition to its clip
    glm::vec4 flash{0};  // colour, and its strength as alpha, such as after a hit
    float highlight = 0;        // how much brighter the model is; 0: normal
    float dissolveHeight = -1;  // the model is dissolved up to this height; below 0: not at all
    bool isVisibleBehindProps = false;  // props in front of the model turn half transparent
    // True: this model turns half transparent, too, where it is in front of such a model.
    bool isSeeThrough = false;

private:
    void Pose();
    BonePoses CurrentPoses() const;
    void MoveSlots();

    std::shared_ptr<const GpuModel> shape;
    const Transform& transform;
    std::int64_t posedIn = -1;     // the frame in which `bones` was computed
    std::vector<glm::mat4> bones;  // current matrix of each bone, in the coordinates of the model
    std::vector<Transform*> sockets;
};
