#pragma once
#include "engine/anim/Animator.h"
#include "engine/screen/3d/Stage.h"
#include "engine/screen/RenderTarget.h"
#include "engine/screen/canvas/Rect.h"

// A 3D model of the chest from which drawn items fly out, with its effects.
class GachaChest : public Component {
public:
    GachaChest(Object& object, const std::string& model);

    // Opens the chest with effects for this quality, and moves it down to make space for the cards.
    Task<> Open(int quality);
    void PlayItemLeavesChestEffect(int quality);
    // shows the effect when an item reaches the middle of the screen
    void PlayItemLandingEffect(int quality);
    glm::vec2 GetChestOpeningPosition() const;  // screen position of the chest's opening

private:
    void AnimateChestAppearing();
    void PointCameraAtChest();
    void PlaySound(const std::string& name);

    Stage& stage;
    RenderTarget renderTarget;
    Object& chest;
    Transform& transform;
    Animator& animator;
};
