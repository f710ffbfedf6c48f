#include "game/battle/treasures/view/TreasurePanel.h"

#include "engine/core/Easing.h"
#include "engine/screen/3d/Stage.h"
#include "engine/sound/Audio.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TextOutline.h"

static constexpr double firstAfter = 0.3, nextAfter = 0.2, popSeconds = 0.3, flightSeconds = 0.5;
static constexpr float titleHeight = 8, rowHeight = 11;

// Adds a label with a dark outline, which is readable on top of the battle.
Label& AddOutlinedLabel(Rect& rect, const std::string& words, const TextStyle& style) {
    Label& label = rect.Add<Label>(words, style);
    AddDarkOutline(label);
    return label;
}

TreasurePanel::TreasurePanel(Object& object, const std::string& text, int cards)
    : Component(object),
      ui(app.Get<UiKit>()),
      title(GetOrAddRect(object).AddChild("title")),
      list(GetOrAddRect(object).AddChild("TableView")) {
    Rect& rect = GetOrAddRect(object);
    ui.Dim(rect);
    rect.onClick = [] {};  // the panel catches all taps, so that they do not reach the battle below
    app.Get<Audio>().PlayMediumNoDelay("photo", false, AssetGroups::UIType::ALL);

    const float height = ui.Dp(rowHeight * static_cast<float>(cards) + 1);
    const float top = (ui.screenHeight - height - ui.Dp(titleHeight)) / 2;
    const float left = ui.Dp(2) + ui.xPad();
    title.setTransform(ui.Dp(43), ui.Dp(titleHeight), left, top);
    AddOutlinedLabel(title.AddChild("titleText").Place(25, 6, 9, 0), text,
                     ui.Font(18, UiKit::white, Align::Centre, true));
    list.setTransform(ui.Dp(43), height, left, top + ui.Dp(titleHeight));
}

void TreasurePanel::Close() {
    ui.Undim(GetOrAddRect(object));
    object.Destroy();
}

Rect& TreasurePanel::Add(const TreasureCardContent& card, ChooseHandler choose) {
    return Add([&card](Rect& place) { ShowTreasure(place, card); }, std::move(choose));
}

Rect& TreasurePanel::Add(const std::function<void(Rect&)>& fill, ChooseHandler choose) {
    const int row = count++;
    Rect& place = list.AddChild("Cell").Place(39, 10, 2, rowHeight * static_cast<float>(row));
    fill(place);
    place.alpha = 0;
    app.loop.Delay(place, firstAfter + nextAfter * row, [this, &place, choose] {
        Change<float>(
            app.loop, place, 0, 1, popSeconds,
            [&place](float now) {
                place.alpha = std::min(now * 2, 1.0f);
                place.scale = glm::vec2(0.8f + 0.2f * now);
            },
            [&place, choose] {
                place.onClick = [&place, choose](const TouchEvent& touch) {
                    if (!IsSwipe(touch)) choose(place);
                };
            },
            EaseBack);
    });
    return place;
}

void TreasurePanel::EnableClosing(bool hasButton) {
    Rect& close = title.AddChild("close").Place(4, 4, 39, 1);
    close.Show(hasButton);
    close.Add<Image>("close");
    list.onClick = [] {};
    title.onClick = [] {};
    const auto leave = [this] {
        PlaySFX(app, "close");
        Close();
    };
    layer.Take(leave);
    app.loop.Delay(*this, firstAfter,
                   [this, &close, leave] { close.onClick = GetOrAddRect(object).onClick = leave; });
}

void FlyToPlayer(App& app, const Rect& card, const std::string& picture) {
    const UiKit& ui = app.Get<UiKit>();
    const Rect& icon = *card.object.Child("image")->Find<Rect>();
    const glm::vec2 from = icon.ScreenBox().Middle();
    Rect& flying = app.Get<UiKit>().GetCanvas()->AddChild("flight");
    flying.setTransform(icon.size.x, icon.size.y, 0, 0).Add<Image>(picture);
    flying.takesTouch = false;
    flying.anchor = {0, 0};
    flying.position = from;
    app.loop.Tween(flying, flightSeconds, [&app, &ui, &flying, from](double share) {
        const Player* me = app.Get<Fighters>().Me();
        if (share == 1 || !me) return flying.object.Destroy();
        const glm::vec3 chest = me->transform.WorldPosition() + glm::vec3(0, me->Height() / 2, 0);
        const glm::vec2 to = app.Get<Stage>().camera.PointOnScreen(
            chest, glm::ivec2(ui.screenWidth, ui.screenHeight));
        const auto now = static_cast<float>(EaseInOut(share));
        const float rise = ui.Dp(6) * 4 * now * (1 - now);  // height of the arc at this moment
        flying.position = glm::mix(from, to, now) + glm::vec2(0, rise);
        flying.scale = glm::vec2(now < 0.25f ? 1 + 0.8f * now : 1.2f - 1.2f * (now - 0.25f));
    });
}
