#include "game/account/IsFinalResponse.h"
#include "game/account/requests/AccountRequests.h"
#include "game/chat/ImClient.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/home/view/SettingsRows.h"
#include "game/ui/view/AlertConfirm.h"
#include "game/ui/view/OpenScreens.h"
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

void ShowAccountDeletionSubmitted(App& app) {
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

// Deletes the account. Then signs the player out, which also shows the confirmation.
static Task<> DeleteAccount(App& app) {
    const Response<> response =
        co_await WithLoadingOverlay(app, app.Get<Api>().Call<DeleteAccountRequest>());
    // If the response was lost, the request is sent again and refused, as the account is deleted.
    if (!response && response.message != accountDeletedKey)
        co_return ToastPlayer(app, noNetworkText);
    app.Get<ImClient>().accountDeleted.Emit();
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
