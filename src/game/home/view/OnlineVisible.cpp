#include "game/home/view/OnlineVisible.h"

#include "game/account/Account.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/profile/ProfileChanges.h"
#include "game/ui/view/AlertConfirm.h"

OnlineVisible::OnlineVisible(Object& object)
    : Component(object), me(app.Get<Data>().me), image(GetOrAddRect(object).Add<Image>()) {
    const UiKit& ui = app.Get<UiKit>();
    GetOrAddRect(object).setTransform(ui.Dp(5), ui.Dp(5), 0, true, 0, false);
    GetOrAddRect(object).onClick = [this] { Alert(); };
    app.Get<Data>().account.Watch(*this, &StructMe::onlineVisible, [this](bool) { SetUI(); });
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

static const char* GetOnlineVisibilityToast(bool visible) {
    return visible ? "在线状态已开启" : "在线状态已关闭";
}

void OnlineVisible::TrySetVisible(bool visible) {
    if (me->onlineVisible == visible) return ToastPlayer(app, GetOnlineVisibilityToast(visible));
    app.loop.Run(*this, SendOnlineVisibility(visible));
}

Task<> OnlineVisible::SendOnlineVisibility(bool visible) {
    const Response<> response = co_await app.Get<Api>().WithErrorToast(
        app.Get<Account>().ExecuteOptimistic(SetOnlineVisibleRequest{visible}),
        "设置在线状态遇到了一些问题……");
    if (response) ToastPlayer(app, GetOnlineVisibilityToast(visible));
}
