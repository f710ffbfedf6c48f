#include "game/profile/view/ChangeLook.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/Camera.h"
#include "engine/screen/3d/Stage.h"
#include "engine/screen/canvas/GridLayout.h"
#include "engine/screen/canvas/Touch.h"
#include "game/account/Account.h"
#include "game/battle/fighters/view/DressedFigure.h"
#include "game/battle/fighters/view/PlayerPortrait.h"
#include "game/battle/fighters/view/PortraitStage.h"
#include "game/battle/fighters/view/WeaponCharacter.h"
#include "game/data/ChangeLookData.h"
#include "game/data/Data.h"
#include "game/data/StructAvatar.h"
#include "game/data/StructUser.h"
#include "game/profile/ProfileChanges.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TouchArea.h"

using Choices = ChangeLookData;

static PortraitStage& AddPortrait(Rect& editor) {
    Rect& frame = editor.AddChild("playerHolder").Place(43, 35, 2, 1);
    editor.app.Get<UiKit>().Card(frame, UiKit::blueLight).ninePatchCornerSize =
        editor.app.Get<UiKit>().Dp(2);
    // There is no margin below the player's image: the figure ends at the frame's lower edge.
    Rect& player = frame.AddChild("player").Place(42, 34.5f, 0.5f, 0.5f);
    auto& portrait = player.Add<PortraitStage>(glm::ivec2(player.size));
    player.Add<Image>().texture = portrait.GetTexture();
    return portrait;
}

ChangeLook::ChangeLook(Object& object, StructAvatar& avatar)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(GetOrAddRect(object)),
      portrait(AddPortrait(rect)),
      camera(portrait.object.Find<Stage>()->camera),
      defaultCamera(camera),
      avatar(avatar) {
    Rect& panel = rect.AddChild("panel");
    panel.setTransform(ui.Dp(43), rect.size.y - ui.Dp(37.5f), ui.Dp(2), ui.Dp(37));
    ui.Card(panel).ninePatchCornerSize = ui.Dp(2);
    DressPortrait();
    pan.moved.Listen(*this, [this] { OnPortraitPanned(); });
    app.Get<Touch>().Add(pan);
    AddCategoryButtons();
    AddColorButtons();
    for (const Category category : {Skin, Hair, Eye})
        appearanceLists.push_back(&AddAppearanceChoices(category));
    SelectAppearanceCategory(Skin);
}

// Shows the player's own face and hair instead of a hat or mask, and no weapon.
void ChangeLook::DressPortrait() {
    DressedFigure& figure = portrait.player.figure;
    figure.Dress(*app.Get<Data>().me, {.forceShowFace = true, .inPortraitMode = true});
    figure.SetAvatar(avatar);
    figure.weapons.Show(WeaponShowType::NONE);
}

// A drag across the whole screen turns the player around once.
void ChangeLook::OnPortraitPanned() {
    if (canRotateAvatar && !canRotateAvatar()) return;
    const Box frame = GetOrAddRect(portrait.object).GetScreenBox();
    if (frame.Contains(pan.startPoint))
        RotatePortrait(-360 * pan.deltaTranslation.x / ui.screenWidth);
}

void ChangeLook::RotatePortrait(float degrees) {
    rotation += degrees;
    portrait.Turn(degrees);
}

void ChangeLook::AddCategoryButtons() {
    Rect& bar = rect.AddChild("category").Place(20, 5, 13.5f, 38);
    for (const Category category : {Skin, Hair, Eye}) {
        static constexpr const char* names[] = {"Skin", "Hair", "Eye"};
        Rect& button = bar.AddChild(names[category]).Place(5, 5, 2.5f + 5 * float(category), 0);
        categoryButtons.push_back(&button.Add<Image>());
        button.onClick = [this, category] {
            PlaySFX(app, "tab");
            SelectAppearanceCategory(category);
        };
    }
}

void ChangeLook::AddColorButtons() {
    colorRow = &rect.AddChild("colors").Place(31, 4, 8, 45);
    for (int i = 0; i < int(Choices::hairColor.size()); ++i) {
        Rect& swatch = colorRow->AddChild(std::to_string(i)).Place(3, 3, 4 * float(i), 0.5f);
        auto& image = swatch.Add<Image>();
        image.cornerRadius = ui.Dp(1.5f);
        image.outlineColor = UiKit::blue;
        colorButtons.push_back(&image);
        swatch.onClick = [this, i] { ChooseColor(i); };
        ExpandHitArea(swatch);
    }
}

ScrollView& ChangeLook::AddAppearanceChoices(Category category) {
    const float top = ui.Dp(category == Skin ? 45 : 51);
    Rect& list = rect.AddChild("list");
    list.setTransform(ui.screenWidthPad(), rect.size.y - top - ui.Dp(1), 0, top);
    auto& scroll = list.Add<ScrollView>();
    auto& grid = scroll.content.Add<GridLayout>(3, glm::vec2(ui.Dp(11)), glm::vec2(ui.Dp(1)));
    grid.padding = {ui.Dp(6), ui.Dp(0.5f)};
    const int count = int(category == Hair  ? Choices::hair.size()
                          : category == Eye ? Choices::eye.size()
                                            : Choices::skinColor.size());
    appearanceButtons.emplace_back();
    for (int item = 0; item < count; ++item) AddAppearanceChoice(category, scroll.content, item);
    scroll.content.setHeight(grid.ArrangeChildren() + ui.Dp(2.5f));
    return scroll;
}

static std::string AddHashSign(const char* color) { return std::string("#") + color; }

void ChangeLook::AddAppearanceChoice(Category category, Rect& list, int item) {
    Rect& cell = list.AddChild(std::to_string(item));
    auto& background = cell.Add<Image>(
        "",
        category == Skin ? UiKit::HexToColor(AddHashSign(Choices::skinColor[item])) : UiKit::white);
    background.cornerRadius = ui.Dp(1.5f);
    background.outlineColor = UiKit::blue;
    appearanceButtons.back().push_back(&background);
    if (category != Skin)
        cell.AddChild("picture")
            .Place(10, 10, 0.5f, 0.5f)
            .Add<Image>(category == Hair ? "hair" + std::to_string(Choices::hair[item])
                                         : "eye" + std::to_string(Choices::eye[item]));
    cell.onClick = [this, category, item] { ChooseAppearanceItem(category, item); };
}

void ChangeLook::SelectAppearanceCategory(Category category) {
    static constexpr const char* pictures[] = {"changeLookSkin", "changeLookHair", "changeLookEye"};
    currentCategory = category;
    for (const Category each : {Skin, Hair, Eye}) {
        categoryButtons[each]->picture =
            std::string(pictures[each]) + (each == category ? "Selected" : "");
        appearanceLists[each]->rect.SetVisible(each == category);
    }
    colorRow->SetVisible(category != Skin);
    const auto& palette = category == Hair ? Choices::hairColor : Choices::eyeColor;
    for (std::size_t i = 0; i < colorButtons.size(); ++i)
        colorButtons[i]->color = UiKit::HexToColor(AddHashSign(palette[i]));
    HighlightSelection();
    ZoomToFaceOrBody(category != Skin);
}

// Moves the camera: to the whole figure while the player chooses the skin, to the face for hair and
// eyes. For the eyes, the figure also turns to the front.
void ChangeLook::ZoomToFaceOrBody(bool showsFace) {
    const glm::vec2 targetView = showsFace ? glm::vec2(0.55f, 0.1f) : glm::vec2(0.78f, -0.12f);
    const glm::vec2 currentView(camera.fieldOfView / defaultCamera.fieldOfView,
                                camera.eye.y - defaultCamera.eye.y);
    const float turnToFront = currentCategory == Eye ? std::remainder(-rotation, 360.0f) : 0;
    app.loop.Stop(zoomTween);
    zoomTween = AnimateValue<glm::vec3>(app.loop, *this, glm::vec3(currentView, rotation),
                                        glm::vec3(targetView, rotation + turnToFront), 0.3,
                                        [this](glm::vec3 view) {
                                            camera.fieldOfView = defaultCamera.fieldOfView * view.x;
                                            camera.eye.y = defaultCamera.eye.y + view.y;
                                            RotatePortrait(view.z - rotation);
                                        });
}

void ChangeLook::HighlightSelection() {
    const int color = (currentCategory == Hair ? avatar.hairColor : avatar.eyeColor) - 1;
    for (int i = 0; i < int(colorButtons.size()); ++i)
        colorButtons[i]->outlineWidth = i == color ? ui.Dp(0.4f) : 0;
    for (int i = 0; i < int(appearanceButtons[currentCategory].size()); ++i) {
        const bool isChosen = currentCategory == Skin   ? i + 1 == avatar.skinColor
                              : currentCategory == Hair ? Choices::hair[i] == avatar.hair
                                                        : Choices::eye[i] == avatar.eye;
        appearanceButtons[currentCategory][i]->outlineWidth = isChosen ? ui.Dp(0.5f) : 0;
    }
}

void ChangeLook::ChooseColor(int item) {
    PlaySFX(app, "tap");
    (currentCategory == Hair ? avatar.hairColor : avatar.eyeColor) = item + 1;
    portrait.player.figure.SetAvatar(avatar);
    HighlightSelection();
}

void ChangeLook::ChooseAppearanceItem(Category category, int item) {
    PlaySFX(app, "tap");
    if (category == Skin) avatar.skinColor = item + 1;
    if (category == Hair) avatar.hair = Choices::hair[item];
    if (category == Eye) avatar.eye = Choices::eye[item];
    portrait.player.figure.SetAvatar(avatar);
    HighlightSelection();
}

ChangeLookScreen::ChangeLookScreen(Object& object)
    : Screen(object), avatar(app.Get<Data>().me->avatar) {
    titleType = TitleType::BUTTON;
    titleContent = "好";
    isEasyToBeBack = false;
    onButton.Listen(*this, [this] {
        const auto& [hair, hairColor, eye, eyeColor, skinColor] = avatar;
        const UpdateAvatarRequest request{hair, hairColor, eye, eyeColor, skinColor};
        (void)app.Get<Api>().WithErrorToast(app.Get<Account>().ExecuteOptimistic(request),
                                            "调整外观失败，网络连接坏了……");
        HideAnim();
    });
    onBackNotEasy.Listen(*this, [this] { ConfirmLeave(); });
}

void ChangeLookScreen::Start() {
    Screen::Start();
    holder.Add<ChangeLook>(avatar).canRotateAvatar = [this] { return IsTopmost(); };
}

void ChangeLookScreen::ConfirmLeave() {
    const auto& me = app.Get<Data>().me;
    if (!me || me->avatar == avatar) return HideAnim();
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringContent = "不保存了吗？";
    alert.stringButton = "对";
    alert.showCloseButton = true;
    alert.OnClick = [screen = WeakRef<Screen>(*this)] {
        if (screen) screen->HideAnim();
    };
}
