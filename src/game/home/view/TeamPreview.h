#pragma once
#include "engine/screen/RenderTarget.h"
#include "engine/screen/canvas/Rect.h"

class PlayerPortrait;
class Stage;
struct StructUser;

// A 3D picture of the players who are about to enter a battle. The companion pops up next to the
// player, and both wave. Their feet are at the lower edge of this object's rectangle.
class TeamPreview : public Component {
public:
    // `companion` is null if the player enters the battle alone.
    TeamPreview(Object& object, const StructUser& player, const StructUser* companion);
    void Start() override;

private:
    PlayerPortrait& AddPortrait(const char* name, const StructUser& user, float x, float yaw);
    void PlaceCamera();

    Stage& stage;
    RenderTarget renderTarget;
    PlayerPortrait* playerPortrait = nullptr;
    PlayerPortrait* companionPortrait = nullptr;
};
