#include "game/account/IsFinalResponse.h"
#include "game/account/requests/AccountRequests.h"
#include "game/account/requests/InfoRequests.h"
#include "game/data/Data.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/StructUser.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/home/view/SettingsRows.h"
#include "game/platform/Sdks.h"
#include "game/ui/Scenes.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/RunInScene.h"
#include "game/ui/view/Screen.h"

static void AskForConfirmation(App& app, const char* title, const char* content, int arg,
                               std::function<void()> onConfirm) {
    auto& alert = ShowQuestion(app, content, std::move(onConfirm));
    alert.stringTitle = title;
    alert.showCloseButton = true;
    alert.arg = arg;
}

static void ShowAccountDeletionSubmitted(App& app) {
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringTitle = "注销申请已提交";
    alert.stringContent =
        "账号将于 60 天冷静期后完成注销。除法律法规规定和注销协议约定情形外，我们将在冷静期满后完成"
        "注销。\n<color=#FF9494>"
        "在此期间，请不要登录与使用该账号，以确保注销的顺利完成，否则视为撤销"
        "注销申请。</color>\n希望澄屿曾带给你过快乐。";
    alert.stringButton = "完成";
    alert.arg = 2;
}

// Signs out before it confirms the deletion. The game server no longer accepts this phone's token,
// so the player would otherwise be signed out while reading the confirmation.
static Task<> SignOut(App& app) {
    Logout(app);
    co_await Until(app.loop, [&app] { return app.Get<Scenes>().IsCurrent("LoginScene"); });
    ShowAccountDeletionSubmitted(app);
}

// Returns whether the game server has deleted the account.
static Task<bool> RequestDeletion(App& app) {
    Api& api = app.Get<Api>();
    // The server no longer knows this phone's token after the account was deleted, but also after
    // sign-ins on many other phones. So first check that the token is valid.
    const auto& hasRequestedDeletion = app.Get<GPlayerPrefs>().hasRequestedDeletion;
    const auto player = co_await api.Call<InfoRequest>(app.Get<Data>().me->userId);
    if (!player) co_return hasRequestedDeletion.Get() && player.code == unauthorizedCode;
    hasRequestedDeletion.Set(true);
    const auto response = co_await api.Call<DeleteAccountRequest>();
    co_return response || response.code == unauthorizedCode;
}

static Task<> DeleteAccount(App& app) {
    const bool isDeleted = co_await WithLoadingOverlay(app, RequestDeletion(app));
    if (!isDeleted) co_return ToastPlayer(app, noNetworkText);
    app.loop.Run(app.Get<Api>(), SignOut(app));
}

static void ConfirmAccountDeletion(App& app) {
    AskForConfirmation(
        app, "重要提醒",
        "<color=#FF9494>注销后将无法使用这个账号登录澄屿，所有资料、资产和权益都会被清除且无法"
        "恢复，确定注销吗？</color>",
        2, [&app] {
            AskForConfirmation(app, "最终确定", "<color=#FF9494>真的要注销吗？</color>", 0,
                               [&app] { RunInScene(app, DeleteAccount(app)); });
        });
}

namespace {

class AccountScreen : public Screen {
public:
    explicit AccountScreen(Object& object) : Screen(object) { titleContent = "账号管理"; }
    void Start() override {
        Screen::Start();
        SettingsRows rows(holder);
        rows.AddButton("delete", "注销账号", [&app = app] {
            PlaySFX(app, "tap");
            ConfirmAccountDeletion(app);
        });
        rows.EndRowGroup();
    }
};

}  // namespace

void OpenAccountScreen(App& app) {
    PlaySFX(app, "tap");
    Open<AccountScreen>(app, "VCAccount").Show();
}
