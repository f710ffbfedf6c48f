#pragma once
#include "engine/screen/3d/Camera.h"
#include "engine/screen/canvas/ScrollView.h"
#include "game/data/StructAvatar.h"
#include "game/ui/view/Screen.h"

class PortraitStage;

// The avatar editor for skin, hair and eyes of the signed-in player. The portrait shows each choice
// at once. Choices are written to `avatar`, which the caller must save.
class ChangeLook : public Component {
public:
    ChangeLook(Object& object, StructAvatar& avatar);

    // Returns whether the player can turn the portrait by dragging now. If this is not set, they
    // always can.
    std::function<bool()> canRotateAvatar;

private:
    enum Category { Skin, Hair, Eye };

    void DressPortrait();
    void OnPortraitPanned();
    void RotatePortrait(float degrees);
    void AddCategoryButtons();
    void AddColorButtons();
    ScrollView& AddAppearanceChoices(Category category);
    void AddAppearanceChoice(Category category, Rect& list, int item);

    void SelectAppearanceCategory(Category category);
    void ChooseColor(int item);
    void ChooseAppearanceItem(Category category, int item);
    void ZoomToFaceOrBody(bool showsFace);
    void HighlightSelection();

    UiKit& ui;
    Rect& rect;
    PortraitStage& portrait;
    Camera& camera;
    const Camera defaultCamera;
    Loop::TweenId zoomTween = 0;
    float rotation = 0;  // degrees
    PanGesture pan{0.01f, 1};
    StructAvatar& avatar;
    Category currentCategory = Skin;
    std::vector<Image*> categoryButtons, colorButtons;
    Rect* colorRow = nullptr;
    std::vector<ScrollView*> appearanceLists;
    std::vector<std::vector<Image*>> appearanceButtons;
};

// The avatar editor as a page of its own. Its button saves. Leaving with unsaved changes asks
// first.
class ChangeLookScreen : public Screen {
public:
    explicit ChangeLookScreen(Object& object);
    void Start() override;

private:
    void ConfirmLeave();

    StructAvatar avatar;  // the current choices
};
