#pragma once
#include "engine/core/Task.h"
#include "game/battle/run/stories/Story1.h"
#include "game/battle/run/stories/view/StoryScreen.h"
#include "game/battle/run/stories/view/StoryText.h"
#include "game/ui/view/UiKit.h"

class Fighters;
class CameraManager;
struct ClipEvent;
class DialogueDriver;
class ModelRenderer;
class PlaneReality;
class Player;

// Shows the first story: animations of its characters, camera movements and hints for the player.
class Story1View final : public Component {
public:
    Story1View(Object& object, Story1& story, DialogueDriver& dialogue);
    void Start() override;
    void LateUpdate() override;

private:
    void Show(Story1::Act act);
    void ShowJoystick(bool isShown);
    void RunCommand(const std::vector<std::string>& words);

    void GoToBed();
    void ShowCat();
    void Threaten(Character& warder);
    void GetDressed();
    void Pose(int story);  // plays a pose of the player's character
    void ShowGiant();
    void ShowStar();
    void ShowStarFound();
    void ReviveCat();
    Task<> MoveCat();

    void UpdateCameraTilt();
    void Tilt(bool isDown);

    void ListenForFirstEvents();

    Object* Cat() const;
    ModelRenderer* PlayersFigure() const;

    Story1& story;
    Fighters& fighters;
    CameraManager& camera;
    DialogueDriver& dialogue;
    StoryText& text;
    StoryScreen& screen;
    WeakRef<PlaneReality> planeReality;
    WeakRef<Object> hand;  // the giant's hand, while it holds the player
    bool isCameraFar = false, isTilted = false, hasStruck = false, hasShowText = false;
    Loop::TweenId tiltTween = 0, heightTween = 0;
};
