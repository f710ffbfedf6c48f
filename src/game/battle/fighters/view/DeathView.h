#pragma once
#include "engine/core/Loop.h"
#include "engine/screen/3d/ModelRenderer.h"

// Shows the death of a fighter: its body dissolves from the feet up. A dead player also becomes a
// crystal statue in the same pose.
class DeathView final : public Component {
public:
    explicit DeathView(Object& object);  // `object` must already have a ModelRenderer

    void PlayDeath(bool isAnimated);
    void Dissolve(double seconds);
    void ShowReviving();  // colours the dead player's statue gold during the revival
    void Revive();        // removes the statue and shows the body again
    // Call this after a dead player's clothes have changed, so that the statue has them, too.
    void UpdateStatueOfDeadPlayer();

private:
    void AddStatueOfDeadPlayer();
    void HideBody();

    ModelRenderer& figure;
    std::shared_ptr<const GpuModel> hiddenModel;  // the fighter's model while it is hidden
    WeakRef<Object> statue;                       // shown in place of the dead player
    Loop::TweenId deathTween = 0;
};
