#pragma once
#include "engine/screen/stage/Pose.h"
#include "engine/screen/stage/Stage.h"

// Shows a model where the Transform of its object stands. An Animator moves it: the one on the same
// object, or any other, as for a reflection. Without one its clip `idle` runs by itself.
class Figure final : public OnStage {
public:
    explicit Figure(Object& object, std::shared_ptr<const Shape> shape = nullptr);

    void Start() override;
    void LateUpdate() override;
    void Show(StageFrame& frame) override;

    void SetShape(std::shared_ptr<const Shape> next);  // null shows nothing
    const std::shared_ptr<const Shape>& GetShape() const { return shape; }

    // An object below this one that goes along with a bone: for what a hand holds, or burns.
    Object& Slot(std::string_view bone);

    Ref<const Animator> animator;
    Body::Kind kind = Body::Actor;
    glm::vec3 lift{0};          // off the place of its object, such as onto a saddle
    float squash = 0;           // lower by this share, and wider
    float headYaw = 0;          // degrees by which it looks aside, whatever its clip does
    glm::vec4 flash{0};         // colour and strength, such as after a hit
    float lit = 0;              // its own colours shine up by this share
    float gone = -1;            // from 0 on: dissolved up to this height
    bool showsThrough = false;  // it can be seen through props
    bool isLarge = false;       // and through this one

private:
    void Pose();
    BonePoses CurrentPoses() const;
    void MoveSlots();

    std::shared_ptr<const Shape> shape;
    const Transform& transform;
    std::int64_t posedIn = -1;     // frame
    std::vector<glm::mat4> bones;  // in the model
    std::vector<Transform*> slots;
};
