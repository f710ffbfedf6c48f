#pragma once
#include "engine/screen/RenderTarget.h"
#include "engine/screen/canvas/Rect.h"
#include "game/battle/fighters/view/PlayerPortrait.h"

// The two who are about to go into a dream together. The player is there, the other one comes with
// a hop, and they greet. It fills its rectangle, whose foot they stand on.
class TeamPreview : public Component {
public:
    // `companion` is null for those who go alone.
    TeamPreview(Object& object, const StructUser& player, const StructUser* companion);
    void Start() override;

private:
    PlayerPortrait& Add(const char* name, const StructUser& user, float x, float yaw);
    void PlaceCamera();

    Stage& stage;
    RenderTarget surface;
    PlayerPortrait* player = nullptr;
    PlayerPortrait* other = nullptr;
};
