#pragma once
#include "engine/screen/3d/RunningEffect.h"
#include "engine/screen/canvas/Rect.h"
#include "engine/screen/canvas/Touch.h"
#include "game/battle/fighters/view/PlayerPortrait.h"

// The picture of the home screen: a dressed figure on its isle in the sky, which breathes, blinks
// and turns under a finger. Two lines put it into a scene:
//
//     auto& isle = scene.AddChild("isle").Add<HomeIsle>();
//     isle.player.Show(user);
//
// It fills the window under the interface.
class HomeIsle final : public Component {
public:
    explicit HomeIsle(Object& object);

    void Update() override;

    void FaceCamera(bool isSlow = true);  // whichever way a finger has turned the player

    // Both turn the player back to us.
    void ShowFriend(const StructUser& user, bool isSlow = true);
    void HideFriend(bool isSlow = true);

    // While somebody to come along is sought, light runs out over the isle, and the player looks
    // out for them. A find is a small feast.
    void SetSearching(bool on);
    void Celebrate();

    Stage& stage;
    Object& isle;  // all that floats
    PlayerPortrait& player;
    PlayerPortrait& companion;
    float size = 1,
          verticalOffset = 0;  // on the screen: of its width, and from its middle in half heights
    WeakRef<const Rect> dragArea;  // where a finger turns the player; none: everywhere

private:
    void AddClouds();
    void DriftClouds();
    void LookAtIsle(glm::vec2 picture);
    void Turn();
    void MovePlayer(float aside, bool isSlow);

    Transform& playerTransform;  // of the player
    std::vector<Transform*> clouds;
    WeakRef<RunningEffect> searchEffect;
    Loop::TweenId turnTween = 0;
    PanGesture pan{0.01f, 1};
};
