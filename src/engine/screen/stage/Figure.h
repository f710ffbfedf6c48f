#pragma once
#include "engine/screen/stage/Pose.h"
#include "engine/screen/stage/Stage.h"

// Shows a model where the Transform of its object stands. An Animator moves it: the one on the same
// object, or any other, as for a reflection. Without one its clip `idle` runs by itself.
class Figure final : public OnStage {
public:
    explicit Figure(Object& object, std::shared_ptr<const Shape> shape = nullptr);

    void Start() override;
    void Show(StageFrame& frame) override;

    // Hangs it on a bone of another figure, whose object is above its own.
    void HoldBy(Figure& holder, std::string_view bone);
    glm::mat4 PlaceOf(std::string_view bone) const;  // in the world, as shown last

    std::shared_ptr<const Shape> shape;  // may change at any time; null shows nothing
    Ref<const Animator> animator;
    Body::Kind kind = Body::Actor;
    glm::vec4 flash{0};  // colour and strength, such as after a hit
    float gone = -1;     // from 0 on: dissolved up to this height

private:
    BonePoses Pose() const;
    glm::mat4 Place() const;

    const Transform& transform;
    Ref<const Figure> holder;
    std::string holdingBone;
    std::vector<glm::mat4> bones;  // in the model
};
