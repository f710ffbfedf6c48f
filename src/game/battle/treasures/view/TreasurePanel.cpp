#include "game/battle/treasures/view/TreasurePanel.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/Stage.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TextOutline.h"

static constexpr double firstCardDelay = 0.3, nextCardDelay = 0.2, appearSeconds = 0.3,
                        flightSeconds = 0.5;
static constexpr float titleHeight = 8, rowHeight = 11;

Label& AddOutlinedLabel(Rect& rect, const std::string& text, const TextStyle& style) {
    Label& label = rect.Add<Label>(text, style);
    AddDarkOutline(label);
    return label;
}

TreasurePanel::TreasurePanel(Object& object, const std::string& titleText, int cardCount)
    : Component(object),
      ui(app.Get<UiKit>()),
      titleArea(GetOrAddRect(object).AddChild("title")),
      cardList(GetOrAddRect(object).AddChild("TableView")) {
    Rect& rect = GetOrAddRect(object);
    ui.DimScreenBehind(rect);
    rect.onClick = [] {};  // the panel catches all taps, so that they do not reach the battle below
    app.Get<Audio>().PlayMediumNoDelay("photo", false, AssetGroups::UIType::ALL);

    const float height = ui.Dp(rowHeight * static_cast<float>(cardCount) + 1);
    const float top = (ui.screenHeight - height - ui.Dp(titleHeight)) / 2;
    const float left = ui.Dp(2) + ui.xPad();
    titleArea.setTransform(ui.Dp(43), ui.Dp(titleHeight), left, top);
    AddOutlinedLabel(titleArea.AddChild("titleText").Place(25, 6, 9, 0), titleText,
                     ui.Font(18, UiKit::white, Align::Centre, true));
    cardList.setTransform(ui.Dp(43), height, left, top + ui.Dp(titleHeight));
}

void TreasurePanel::Close() {
    ui.UndimScreen(GetOrAddRect(object));
    object.Destroy();
}

Rect& TreasurePanel::AddTreasureCard(const TreasureCardContent& card, ChooseHandler onChosen) {
    return AddTreasureCard([&card](Rect& cardRect) { ShowTreasure(cardRect, card); },
                           std::move(onChosen));
}

Rect& TreasurePanel::AddTreasureCard(const std::function<void(Rect&)>& fill,
                                     ChooseHandler onChosen) {
    const int cardIndex = addedCardCount++;
    Rect& card =
        cardList.AddChild("Cell").Place(39, 10, 2, rowHeight * static_cast<float>(cardIndex));
    fill(card);
    card.alpha = 0;
    app.loop.Delay(card, firstCardDelay + nextCardDelay * cardIndex, [this, &card, onChosen] {
        AnimateValue<float>(
            app.loop, card, 0, 1, appearSeconds,
            [&card](float progress) {
                card.alpha = std::min(progress * 2, 1.0f);
                card.scale = glm::vec2(0.8f + 0.2f * progress);
            },
            [&card, onChosen] {
                card.onClick = [&card, onChosen](const TouchEvent& touch) {
                    if (!IsSwipe(touch)) onChosen(card);
                };
            },
            EaseBack);
    });
    return card;
}

void TreasurePanel::EnableClosing(bool hasButton) {
    Rect& close = titleArea.AddChild("close").Place(4, 4, 39, 1);
    close.SetVisible(hasButton);
    close.Add<Image>("close");
    cardList.onClick = [] {};
    titleArea.onClick = [] {};
    const auto closePanel = [this] {
        PlaySFX(app, "close");
        Close();
    };
    touchLayer.Open(closePanel);
    app.loop.Delay(*this, firstCardDelay, [this, &close, closePanel] {
        close.onClick = GetOrAddRect(object).onClick = closePanel;
    });
}

void AnimatePictureFlyingToPlayer(App& app, const Rect& card, const std::string& picture) {
    const UiKit& ui = app.Get<UiKit>();
    const Rect& icon = *card.object.Child("image")->Find<Rect>();
    const glm::vec2 from = icon.GetScreenBox().Middle();
    Rect& flyingIcon = app.Get<UiKit>().GetCanvas()->AddChild("flight");
    flyingIcon.setTransform(icon.size.x, icon.size.y, 0, 0).Add<Image>(picture);
    flyingIcon.acceptsTouches = false;
    flyingIcon.anchor = {0, 0};
    flyingIcon.position = from;
    app.loop.StartTween(flyingIcon, flightSeconds, [&app, &ui, &flyingIcon, from](double progress) {
        const Player* me = app.Get<Fighters>().Me();
        if (progress == 1 || !me) return flyingIcon.object.Destroy();
        const glm::vec3 bodyCentre =
            me->transform.WorldPosition() + glm::vec3(0, me->GetHeight() / 2, 0);
        const glm::vec2 to = app.Get<Stage>().camera.ToScreenPoint(
            bodyCentre, glm::ivec2(ui.screenWidth, ui.screenHeight));
        const auto easedProgress = static_cast<float>(EaseInOut(progress));
        // The picture flies in an arc: this is its current height above a straight line.
        const float arcHeight = ui.Dp(6) * 4 * easedProgress * (1 - easedProgress);
        flyingIcon.position = glm::mix(from, to, easedProgress) + glm::vec2(0, arcHeight);
        flyingIcon.scale = glm::vec2(easedProgress < 0.25f ? 1 + 0.8f * easedProgress
                                                           : 1.2f - 1.2f * (easedProgress - 0.25f));
    });
}
