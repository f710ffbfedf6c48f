#pragma once
#include "engine/screen/stage/Pose.h"
#include "engine/screen/stage/Stage.h"

// Shows a model where the Transform of its object stands. An Animator moves it: the one on the same
// object, or any other, as for a reflection. Without one its clip `idle` runs by itself.
class ModelRenderer final : public Renderable {
public:
    explicit ModelRenderer(Object& object, std::shared_ptr<const GpuModel> shape = nullptr);

    void Start() override;
    void LateUpdate() override;
    void Show(StageFrame& frame) override;

    void SetShape(std::shared_ptr<const GpuModel> next);  // null shows nothing
    const std::shared_ptr<const GpuModel>& GetShape() const { return shape; }

    // An object below this one that goes along with a bone: for what a hand holds, or burns.
    Object& BoneSocket(std::string_view bone);

    WeakRef<const Animator> animator;
    ModelInstance::Kind kind = ModelInstance::Actor;
    glm::vec3 lift{0};                  // off the place of its object, such as onto a saddle
    float squash = 0;                   // lower by this share, and wider
    float headYaw = 0;                  // degrees by which it looks aside, whatever its clip does
    glm::vec4 flash{0};                 // colour and strength, such as after a hit
    float highlight = 0;                // its own colours shine up by this share
    float dissolveHeight = -1;          // from 0 on: dissolved up to this height
    bool isVisibleBehindProps = false;  // it can be seen through props
    bool isSeeThrough = false;          // and through this one

private:
    void Pose();
    BonePoses CurrentPoses() const;
    void MoveSlots();

    std::shared_ptr<const GpuModel> shape;
    const Transform& transform;
    std::int64_t posedIn = -1;     // frame
    std::vector<glm::mat4> bones;  // in the model
    std::vector<Transform*> sockets;
};
