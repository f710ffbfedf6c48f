#include "game/match/view/FriendsVsInviteHeader.h"

#include "engine/screen/Window.h"
#include "game/account/Api.h"
#include "game/account/ShareCodes.h"
#include "game/account/requests/SocialRequests.h"
#include "game/data/Data.h"
#include "game/profile/ProfileChanges.h"
#include "game/profile/view/ProfileSheets.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/OneClick.h"

static const std::string reward = std::to_string(moonForInvitation);

FriendsVsInviteHeader::FriendsVsInviteHeader(Object& object) : Component(object) {
    const UiKit& ui = app.Get<UiKit>();
    Rect& holder = GetOrAddRect(object);
    holder.Add<Image>("", UiKit::purpleLight).cornerRadius = ui.Dp(1);
    const auto add = [&](const char* name, const std::string& text, float height, float top,
                         const TextStyle& style) -> Rect& {
        Rect& row = holder.AddChild(name).Place(39, height, 0, top);
        row.Add<Label>(text, style);
        return row;
    };
    add("title", "邀请新玩家奖励", 3, 2, ui.Font(15, UiKit::title, Align::Centre, true));
    add("moonDust", "<size=80%><sprite name=\"moon\"></size>" + reward, 4, 5.75f,
        ui.Font(24, UiKit::purple, Align::Centre, true));
    add("story", "＊成功邀请后，你和好友各奖励 " + reward + " 月尘。", 5, 18,
        ui.Font(13, UiKit::black, Align::Centre));
    Rect& input = add("input", "已有邀请码？<color=#6cc5ee>点此输入</color>", 4, 23.5f,
                      ui.Font(13, UiKit::black, Align::Centre));
    Rect& button = holder.AddChild("button").Place(15, 5, 12, 11.5f);
    ui.Button(button, "邀请好友");
    OneClickRx(button, [this] { InviteByCode(); });
    OnTap(input, [this] { app.loop.Run(*this, EnterCodeOfInviter()); });
}

void FriendsVsInviteHeader::InviteByCode() {
    const std::string code = DecimalToBase32(app.Get<Data>().MyUserId());
    std::string invitation = "使用《澄屿》码：" + code + "，你和我各奖励 " + reward + " 月尘！";
    const std::string link = app.Get<Window>().GetLinkToGame();
    if (!link.empty()) invitation += "\n" + link;
    app.Get<Window>().SetClipboard(invitation);
    auto& alert = Open<AlertConfirm>(app, "AlertConfirm");
    alert.stringTitle = "邀请码 " + code + " 已复制";
    alert.stringContent = "可以粘贴给好友啦！";
    alert.stringButton = "打开微信";
    alert.stringButtonVice = "打开 QQ";
    alert.showCloseButton = true;
    const auto openApp = [&app = app](const char* address) {
        if (!app.Get<Window>().OpenURL(address)) ToastPlayer(app, "没有找到这个应用……");
    };
    alert.OnClick = [openApp] { openApp("weixin://"); };
    alert.OnClickVice = [openApp] { openApp("mqq://"); };
}

void FriendsVsInviteHeader::ShowCodeAlreadyUsed() { ToastPlayer(app, "已使用过邀请码了……"); }

Task<> FriendsVsInviteHeader::EnterCodeOfInviter() {
    if (hasSuccessInput) co_return ShowCodeAlreadyUsed();
    const Response<> allowed = co_await app.Get<Api>().Call<DiffuseHistoryRequest>();
    if (allowed)
        co_return EnterInviteCode(app, [self = WeakRef(*this)] {
            if (self) self->hasSuccessInput = true;
        });
    if (allowed.message != "HasBeenDiffused") co_return ToastPlayer(app, "网络遇到了一些问题……");
    hasSuccessInput = true;
    ShowCodeAlreadyUsed();
}
