#pragma once
#include "engine/core/Task.h"
#include "game/battle/run/stories/Story1.h"
#include "game/battle/run/stories/view/StoryScreen.h"
#include "game/battle/run/stories/view/StoryText.h"
#include "game/ui/view/UiKit.h"

class Fighters;
class CameraManager;
class DialogueDriver;
class ModelRenderer;
class PlaneReality;

// Shows the first story: animations of its characters, camera movements and hints for the player.
class Story1View final : public Component {
public:
    Story1View(Object& object, Story1& story, DialogueDriver& dialogue);
    void Start() override;
    void LateUpdate() override;

private:
    void ShowStoryAct(Story1::Act storyAct);
    void ShowJoystick(bool isShown);
    void RunDialogueCommand(const std::vector<std::string>& words);

    void ShowSleepingPlayer();
    void ShowCat();
    void PlayAttackOnCat(Character& warder);
    void PrepareArrivedPlayer();
    void PlayPlayerPose(int pose);
    void ShowGiant();
    void ShowStar();
    void ShowStarFound();
    void ReviveCat();
    Task<> MoveCat();

    void UpdateCameraTilt();
    void TiltCamera(bool isDown);

    void ShowSpeechBubblesAtFirstHitAndTreasure();

    Object* FindCat() const;
    ModelRenderer* FindPlayerModel() const;

    Story1& story;
    Fighters& fighters;
    CameraManager& camera;
    DialogueDriver& dialogue;
    StoryText& text;
    StoryScreen& screen;
    WeakRef<PlaneReality> glassRoadScenery;
    WeakRef<Object> grabbingGiantHand;  // the giant's hand, while it holds the player
    bool isCameraFar = false, isCameraTilted = false;
    bool hasHitEnemy = false;
    bool hasShowText = false;  // whether the hint to walk to the door was shown
    Loop::TweenId cameraTiltTween = 0, cameraHeightTween = 0;
};
