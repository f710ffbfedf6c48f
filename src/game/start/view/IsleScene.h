#pragma once
#include "game/home/view/HomeIsle.h"
#include "game/kit/view/UiKit.h"

// The player on their isle, who turns under the finger.
class IsleScene : public Component {
public:
    explicit IsleScene(Object& scene);
    void Start() override;

private:
    HomeIsle& isle;
    Rect& canvas;
};
