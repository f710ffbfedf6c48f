#pragma once
#include "engine/anim/Animator.h"
#include "engine/screen/3d/Stage.h"
#include "engine/screen/RenderTarget.h"
#include "engine/screen/canvas/Rect.h"

// The chest from which drawn pieces spring, with its sparks. It lies over the whole rectangle and
// is clear elsewhere. It rattles from the start, as something is in it.
class GachaChest : public Component {
public:
    // By the name of a model.
    GachaChest(Object& object, const std::string& model);

    // Flies open, in the colour of the best that is in it, and makes room for the pieces.
    Task<> Open(int quality);
    void PlayItemOut(int quality);      // one of them leaves
    void PlayItemLanding(int quality);  // and reaches the middle
    glm::vec2 Mouth() const;            // where they come from, on the screen

private:
    void Appear();
    void LookAtChest();
    void PlaySound(const std::string& name);

    Stage& stage;
    RenderTarget surface;
    Object& chest;
    Transform& place;
    Animator& animator;
};
