#include "game/chat/view/ChatServices.h"

#include "engine/screen/Window.h"
#include "engine/screen/canvas/Markup.h"
#include "game/account/Account.h"
#include "game/chat/AccountNotices.h"
#include "game/chat/ConversationId.h"
#include "game/chat/HostChatBridge.h"
#include "game/chat/ImClient.h"
#include "game/data/Data.h"
#include "game/data/StructUser.h"
#include "game/platform/Platform.h"
#include "game/platform/Sdks.h"
#include "game/store/PayService.h"
#include "game/ui/Scenes.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OpenScreens.h"

// Signs the player out because the game server no longer accepts this phone's token, and then tells
// them the reason. If the player is just deleting the account, this waits for the response.
static Task<> SignOut(App& app, void (*showReason)(App&)) {
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    const auto& messageDisplay = app.Get<MessageDisplay>();
    if (messageDisplay.loadingOverlayCount > 0) {
        co_await Until(app.loop, [&] { return messageDisplay.loadingOverlayCount == 0; });
        co_await NextFrame(app.loop);
    }
    if (!data.IsSignedIn(player)) co_return;
    Logout(app);
    co_await Until(app.loop, [&app] { return app.Get<Scenes>().IsCurrent("LoginScene"); });
    showReason(app);
}

// Waits until the player is at home. They can tap a notification of the phone at any time, and
// notices also arrive during battles. Returns false if another player has signed in by then.
static Task<bool> WaitForHome(App& app) {
    const Data& data = app.Get<Data>();
    const auto& scenes = app.Get<Scenes>();
    const auto& im = app.Get<ImClient>();
    const std::shared_ptr<StructUser> player = data.me;
    co_await Until(app.loop, [&] { return scenes.IsHome() && !scenes.isLoading && im.HasLogin(); });
    co_return !player || player == data.me;
}

static Task<> OpenChatAtHome(App& app, std::int32_t userId, std::string nickname) {
    if (co_await WaitForHome(app)) OpenChat(app, userId, nickname);
}

// Opens a chat after a tap on the notification of a new message. `target` is the ID of a friend, or
// `guild`. For `team`, there is nothing to open: the home screen shows the friend.
static Task<> OpenNotification(App& app, std::string target) {
    if (!co_await WaitForHome(app)) co_return;
    const std::optional<Guild> guild = app.Get<Data>().me->guild.Get();
    if (target == "guild" && guild) OpenGuildChat(app, guild->id, guild->name);
    const std::int32_t userId = ParsePlayerOrGuildId(target);
    if (userId == 0) co_return;
    const auto user = co_await app.Get<Api>().Info(userId, ItemSchemeType::Equip);
    if (user && user.data->relationship == RelationshipType::FRIEND && app.Get<Scenes>().IsHome())
        SwitchToChat(app, userId, user.data->profile.name);
}

// The notice often arrives at the end of a battle, because the invited friend has won it together
// with this player.
static Task<> ShowMoonDustForInvite(App& app, int moon) {
    if (!co_await WaitForHome(app)) co_return;
    ShowAlert(app,
              "有玩家使用了你的邀请码，\n你获得了 <sprite name=\"moon\">" + std::to_string(moon) +
                  " 月尘！",
              "邀请成功")
        .stringButton = "好";
}

// Writes in the guild's chat that the player has bought the guild card. If the purchase completes
// at the start of the game, this first waits for the chat login.
static Task<> AnnounceGuildCardPurchase(App& app) {
    auto& im = app.Get<ImClient>();
    const Data& data = app.Get<Data>();
    const std::weak_ptr<StructUser> player = data.me;
    co_await Until(app.loop, [&] { return im.HasLogin() || !data.IsSignedIn(player); });
    const std::optional<Guild> guild =
        data.IsSignedIn(player) ? data.me->guild.Get() : std::nullopt;
    if (!guild) co_return;
    ChatMessage message = im.CreateMessage("", std::to_string(guild->id));
    message.textElem = TextElem{"我开通了公会月卡！快去领取奖励吧～"};
    (void)co_await im.SendMessage(message);
}

void AddChatServices(App& app) {
    auto& im = app.Provide<ImClient>(app);
    app.Get<Window>().isPaused.Watch(im, [&im](bool isPaused) { im.isHidden = isPaused; });
    im.signedInElsewhere.Listen(im, [&app, &im] {
        app.loop.Run(im,
                     SignOut(app, [](App& app) { ShowAlert(app, "你的账号在别的地方登录啦。"); }));
    });
    auto& push = app.Get<PushClient>();
    im.accountDeleted.Listen(im, [&app, &im, &push] {
        push.TurnOffPush();
        app.loop.Run(im, SignOut(app, ShowAccountDeletionSubmitted));
    });
    app.Get<PayService>().purchaseCompleted.Listen(
        im, [&app](const IapProduct& product, auto&&...) {
            if (product.packId == PackGuildMonthlyCard)
                app.loop.Run(app.Get<ImClient>(), AnnounceGuildCardPurchase(app));
        });
    ConnectHostAppToChat(app);
    app.Get<Platform>().messageReceived.Listen(im, [&app, &im](const PlatformMessage& message) {
        if (message.messageId == IM_CONVERSATION_GOTO && message.param1 == 0)
            app.loop.Run(im, OpenChatAtHome(app, message.param2, message.stringParam1));
    });
    im.messageSent.Listen(im, [&push](const ChatMessage& message) {
        // Players who wait for a friend's answer understand why the game wants to notify them.
        if (message.groupID.empty()) push.TurnOnPush();
    });
    push.notificationTapped.Listen(im, [&app, &im](const std::string& target) {
        app.loop.Run(im, OpenNotification(app, target));
    });
    auto& notices = app.Provide<AccountNotices>(app);
    notices.liked.Listen(notices, [&app](const std::string& name) {
        ToastPlayer(app, EscapeMarkup(name) + "赞了你！");
    });
    notices.moonDustReceived.Listen(notices, [&app, &notices](int moon) {
        app.loop.Run(notices, ShowMoonDustForInvite(app, moon));
    });
    notices.photoBanned.Listen(notices, [&app](std::size_t) {
        if (app.Get<Scenes>().IsCurrent("MainScene")) ToastPlayer(app, "照片不合法，请换张照片。");
    });
}
