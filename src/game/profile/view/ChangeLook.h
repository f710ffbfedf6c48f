#pragma once
#include "engine/screen/canvas/ScrollView.h"
#include "game/battle/fighters/view/PortraitStage.h"
#include "game/ui/view/Screen.h"

// The avatar editor: skin, hair and eyes of the signed-in player, whose portrait shows every choice
// at once. Each choice goes into the avatar of whoever opened the editor, who saves it.
class ChangeLook : public Component {
public:
    ChangeLook(Object& object, StructAvatar& avatar);

    std::function<bool()> isTurnable;  // by a finger on the portrait; without it always

private:
    enum Category { Skin, Hair, Eye };

    void Dress();
    void OnPan();
    void TurnBy(float degrees);
    void AddCategories();
    void AddColors();
    ScrollView& AddChoices(Category category);
    void AddChoice(Category category, Rect& list, int item);

    void Select(Category category);
    void ChooseColor(int item);
    void Choose(Category category, int item);
    void ZoomCamera(bool isFace);
    void MarkChosen();

    UiKit& ui;
    Rect& rect;
    PortraitStage& portrait;
    Camera& camera;
    const Camera defaultCamera;  // as the portrait begins
    Loop::TweenId zoomTween = 0;
    float rotation = 0;  // by how much, in degrees
    PanGesture pan{0.01f, 1};
    StructAvatar& avatar;
    Category current = Skin;
    std::vector<Image*> categories, colors;
    Rect* colorRow = nullptr;
    std::vector<ScrollView*> lists;
    std::vector<std::vector<Image*>> choices;
};

// The editor as a page of its own, which saves by its button and asks before it throws away.
class ChangeLookScreen : public Screen {
public:
    explicit ChangeLookScreen(Object& object);
    void Start() override;

private:
    void AskToLeave();

    StructAvatar avatar;  // as it is chosen now
};
