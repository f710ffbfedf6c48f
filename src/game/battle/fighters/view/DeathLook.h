#pragma once
#include "engine/core/Loop.h"
#include "engine/screen/stage/Figure.h"

// How a fighter falls: its body dissolves from the feet up. Of players a statue of crystal stays,
// just as they stood.
class DeathView final : public Component {
public:
    explicit DeathView(Object& object);  // which has its Figure already

    void PlayDeath(bool isAnimated);
    void Dissolve(double seconds);  // all of it, from the feet up
    void ShowReviving();            // the statue shines; soon it rises
    void Revive();
    void UpdateStatue();  // its figure wears something else now: so does the statue

private:
    void AddStatue();
    void Vanish();

    ModelRenderer& figure;
    std::shared_ptr<const GpuModel> hiddenShape;  // while it is gone
    WeakRef<Object> statue;
    Loop::TweenId deathTween = 0;
};
