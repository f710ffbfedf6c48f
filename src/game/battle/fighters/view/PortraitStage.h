#pragma once
#include "game/battle/fighters/view/PlayerPortrait.h"

// A player within a screen: drawn into a picture of its own, clear around the figure, each time
// before the interface is drawn.
//
//     auto& portrait = holder.AddChild("portrait").Add<PortraitStage>(size);
//     portrait.player.Show(user);
//     image.texture = portrait.Texture();
class PortraitStage final : public Component {
public:
    PortraitStage(Object& object, glm::ivec2 size);  // in pixels

    unsigned Texture() const { return surface.texture; }  // lasts as long as this
    void Turn(float degrees);                             // to the figure's left

    PlayerPortrait& player;

private:
    Stage& stage;
    RenderTarget surface;
};
