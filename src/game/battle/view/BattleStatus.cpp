#include "game/battle/view/BattleStatus.h"

#include "game/battle/view/SettingsBattle.h"
#include "game/kit/view/PlaySFX.h"

static constexpr Color toastColor{0.2f, 0.18f, 0.3f, 0.6f};

BattleStatus::BattleStatus(Object& object)
    : Component(object),
      ui(app.Get<UiKit>()),
      rect(RectOf(object)),
      toastBattle(rect.AddChild("ToastBattle")),
      toastImage(toastBattle.Add<Image>("", toastColor)),
      toastText(toastBattle.AddChild("ToastContentBattle")
                    .Add<Label>("", ui.Font(13, UiKit::white, Align::Centre))) {
    const float width = ui.screenWidth - ui.Dp(4);
    rect.setTransform(width, ui.Dp(6), ui.Dp(2), ui.getiPhoneXTop());
    toastImage.radius = ui.Dp(1.5f);
    toastBattle.takesTouch = false;

    Rect& settings = rect.AddChild("Settings");
    settings.setTransform(ui.Dp(4), ui.Dp(4), width - ui.Dp(4), ui.Dp(1)).Add<Image>("hudSettings");
    settings.onClick = [this] {
        PlaySFX(app, "tap");
        Open<SettingsBattle>(app, "SettingsBattle");
    };
}

void BattleStatus::Start() {
    app.Get<BattleScene>().toast.Watch(*this,
                                       [this](const BattleToast& toast) { SetToastBattle(toast); });
}

void BattleStatus::SetToastBattle(const BattleToast& toast) {
    toastBattle.Show(!toast.text.empty());
    if (toast.text.empty()) return;
    toastText.text = toast.text;
    toastText.wraps = false;
    const float width = std::max(toastText.Preferred().x, ui.Dp(5)) + ui.Dp(2);
    toastBattle.setTransform(width, ui.Dp(3), 0, ui.Dp(1.5f));
    toastText.rect.setTransform(width, ui.Dp(3), 0, 0);
    toastImage.color = toast.red ? UiKit::red : toastColor;
}
