#include "game/kit/view/PlayerMessages.h"

#include "engine/core/Easing.h"
#include "game/kit/view/Alert.h"
#include "game/kit/view/Loading.h"
#include "game/kit/view/PlaySFX.h"
#include "game/start/Scenes.h"

static Task<> ComeAndGo(Rect& toast) {
    Loop& loop = toast.app.loop;
    const auto fade = [&](float from, float to) {
        Change<float>(loop, toast, from, to, 0.2, [&toast](float alpha) { toast.alpha = alpha; });
        return Seconds(loop, 0.2);
    };
    co_await fade(0, 1);
    co_await Seconds(loop, 2);
    co_await fade(1, 0);
    toast.outer->object.Destroy();
}

void PlayerMessages::Toast(std::string_view content) {
    auto& ui = app.Get<UiKit>();
    if (!ui.GetCanvas()) return;
    PlaySFX(app, "toast");
    // The one before would shine through, or look out at the sides.
    if (toasts) toasts->object.Destroy();
    toasts = app.root.AddChild("toasts").Add<Rect>();
    toasts->takesTouch = false;
    Rect& toast = toasts->AddChild("Toast");
    toast.alpha = 0;
    auto& face = toast.Add<Image>("corner", UiKit::title * Color(1, 1, 1, 0.94f));
    Rect& text = toast.AddChild("text");
    auto& label = text.Add<Label>(std::string(content), ui.Font(15, UiKit::white, Align::Centre));

    glm::vec2 size(label.Preferred().x, ui.Dp(3));
    if (size.x > ui.Dp(38)) size = {ui.Dp(38), label.Preferred(ui.Dp(38)).y};
    toast.setTransform(size.x + ui.Dp(4), size.y + ui.Dp(2),
                       (ui.screenWidth - size.x - ui.Dp(4)) / 2, ui.Dp(7) + ui.getiPhoneXTop());
    text.setTransform(size.x, size.y, ui.Dp(2), ui.Dp(1));
    face.corner = ui.Dp(1.5f);
    app.loop.Run(toast, ComeAndGo(toast));
}

void PlayerMessages::Alert(std::string_view text) {
    if (!app.Get<UiKit>().GetCanvas()) return;
    const auto* scenes = app.Find<Scenes>();
    if (scenes && scenes->IsIn("BattleScene")) return Toast(text);  // nothing covers a fight
    ShowAlert(app, std::string(text));
}

void PlayerMessages::ShowLoading(std::string_view text) { ::ShowLoading(app, std::string(text)); }
void PlayerMessages::HideLoading() { ::HideLoading(app); }
