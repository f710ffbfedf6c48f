#pragma once
#include "engine/anim/Animator.h"
#include "engine/core/Transform.h"
#include "engine/screen/3d/ModelRenderer.h"
#include "game/battle/fighters/MountType.h"

class Character;

// An animal that a fighter rides. It is a child object of the fighter, walks when the fighter
// walks, and lifts the fighter's model onto its back.
class Mount final : public Component {
public:
    Mount(Object& object, Character& owner, MountType type);
    ~Mount() override;

    void Update() override;
    void LateUpdate() override;

    void Visible(bool isVisible);  // while the mount is hidden, its owner stands on the ground

private:
    Character& owner;
    WeakRef<ModelRenderer> riderRenderer;
    Animator& animator;
    ModelRenderer& figure;
    Transform& transform;
    const float shownMountScale;
    Loop::TweenId scaleTween = 0;
};
