#pragma once
#include "game/combat/view/PlayerPortrait.h"

// The picture of the home screen: a dressed figure on its isle in the sky, which breathes, blinks
// and turns under a finger. Two lines put it into a scene:
//
//     auto& isle = scene.AddChild("isle").Add<HomeIsle>();
//     isle.player.Show(user);
//
// Draw it before the interface, or into a surface that the interface shows.
class HomeIsle final : public Component {
public:
    explicit HomeIsle(Object& object);

    void Update() override;
    void Draw(glm::ivec2 window);
    void Draw(Surface& surface);

    // A drag across the whole screen turns the player once around.
    void BeginDrag();
    void Drag(float share);  // of the screen's width, since it began; right is positive

    // Both turn the player back to us.
    void ShowFriend(const StructUser& user, bool isSlow = true);
    void HideFriend(bool isSlow = true);

    Stage& stage;
    Object& isle;  // all that floats
    PlayerPortrait& player;
    PlayerPortrait& companion;

private:
    void AddClouds();
    void LookAtIsle(glm::ivec2 picture);
    void MovePlayer(float aside, bool isSlow);

    Transform& stand;  // of the player
    Loop::TweenId turning = 0;
    float yawBefore = 0;  // the drag
    double blinkAt = 3;
};
