#pragma once
#include "engine/anim/Animator.h"
#include "engine/core/Transform.h"
#include "engine/screen/stage/Figure.h"
#include "game/battle/fighters/MountType.h"

class Character;

// What a fighter rides. It stands on an object below the fighter's own, walks as its owner does,
// and carries the owner's figure on its back as long as it is there.
class Mount final : public Component {
public:
    Mount(Object& object, Character& owner, MountType type);
    ~Mount() override;

    void Update() override;
    void LateUpdate() override;

    void Visible(bool isVisible);  // hidden for a while, with its owner on the ground

private:
    Character& owner;
    WeakRef<ModelRenderer> rider;
    Animator& animator;
    ModelRenderer& figure;
    Transform& transform;
    const float size;
    Loop::TweenId scaleTween = 0;
};
