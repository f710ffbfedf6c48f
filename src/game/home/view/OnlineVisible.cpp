#include "game/home/view/OnlineVisible.h"

#include "game/account/Api.h"
#include "game/kit/view/AlertConfirm.h"

OnlineVisible::OnlineVisible(Object& object)
    : Component(object), me(app.Get<Data>().me), image(RectOf(object).Add<Image>()) {
    const UiKit& ui = app.Get<UiKit>();
    RectOf(object).setTransform(ui.Dp(5), ui.Dp(5), 0, true, 0, false);
    RectOf(object).onClick = [this] { Alert(); };
    SetUI();
}

void OnlineVisible::SetUI() {
    image.picture = me->onlineVisible ? "onlineVisibleOn" : "onlineVisibleOff";
}

void OnlineVisible::Alert() {
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringTitle = "在线状态";
    alert.stringContent = "开启后，好友能在好友列表\n看到你的在线状态";
    alert.stringButton = "开启";
    alert.stringButtonVice = "关闭";
    alert.showCloseButton = true;
    alert.OnClick = [this] { TrySetVisible(true); };
    alert.OnClickVice = [this] { TrySetVisible(false); };
}

static const char* MessageOf(bool visible) { return visible ? "在线状态已开启" : "在线状态已关闭"; }

void OnlineVisible::TrySetVisible(bool visible) {
    if (me->onlineVisible == visible) return ToastPlayer(app, MessageOf(visible));
    me->onlineVisible = visible;
    SetUI();
    app.loop.Run(*this, Tell(visible));
}

Task<> OnlineVisible::Tell(bool visible) {
    Task<Outcome<>> asked = app.Get<Api>().SetOnlineVisible(visible);
    const Outcome<> told = co_await asked;
    if (told) co_return ToastPlayer(app, MessageOf(visible));
    me->onlineVisible = !visible;  // as the game server still has it
    SetUI();
}
