#include "engine/screen/Window.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/platform/Mini.h"
#include "game/profile/ProfileChanges.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PanelDialog.h"
#include "game/ui/view/WeakCallback.h"

namespace {

struct OnboardingTask {
    const char *title, *icon, *reward;
    int indexServer;  // number of the task on the game server
};

constexpr OnboardingTask subscribe{"收藏小程序", "onboardingSubscribe", "<sprite name=moon>100", 0},
    homePage{"添加到桌面", "onboardingHomePage", "<sprite name=moon>100", 1},
    share{"分享给好友", "onboardingShare", "???", 2},
    notification{"打开通知", "onboardingNotification", "???", 3};

class OnboardingTaskRow : public TableViewCell<OnboardingTask> {
public:
    explicit OnboardingTaskRow(Object& object);
    void UpdateContent(const OnboardingTask& newTask) override;

private:
    void OnButton();
    void Share();
    // explains how to allow notifications; the button of the explanation claims the reward
    void Notification();
    Task<> Claim();

    const Data& data;
    Label *title, *content, *buttonText;
    Image* image;
    UiButton* button;
    OnboardingTask task{};
    bool canClaim = false, isClaiming = false;
};

OnboardingTaskRow::OnboardingTaskRow(Object& object)
    : TableViewCell(object), data(app.Get<Data>()) {
    auto& ui = app.Get<UiKit>();
    Rect& holder = rect.AddChild("holder").Place(39, 10, 2, 0);
    holder.Add<Image>("corner", UiKit::whiteLight);
    image = &holder.AddChild("image").Place(6, 6, 2, 2).Add<Image>("");
    const auto addLine = [&](const char* name, float top) {
        return &holder.AddChild(name).Place(17, 3, 9.5f, top).Add<Label>("", ui.Font(15));
    };
    title = addLine("title", 2);
    content = addLine("content", 5);
    Rect& action = holder.AddChild("button").Place(10, 4, 27, 3);
    buttonText = &ui.Button(action, "");
    buttonText->style.size = ui.Font(13).size;
    button = action.object.Find<UiButton>();
    OnTap(action, [this] { OnButton(); });
}

void OnboardingTaskRow::UpdateContent(const OnboardingTask& newTask) {
    task = newTask;
    canClaim = data.account.Get().dream.onboarding.at(task.indexServer) == '0';
    title->text = task.title;
    image->picture = task.icon;
    content->text = task.reward;
    buttonText->text = canClaim ? "查看" : "已完成";
    button->SetTypeButton(canClaim ? ButtonType::Blue : ButtonType::Dark);
}

void OnboardingTaskRow::OnButton() {
    if (!canClaim || isClaiming) return;
    if (task.indexServer == share.indexServer) return Share();
    if (task.indexServer == notification.indexServer) return Notification();
    app.loop.Run(*this, Claim());
}

// Copies the parameters of a link with which the player can invite others, and claims the reward
// two seconds later.
void OnboardingTaskRow::Share() {
    static constexpr double shareSeconds = 2;
    app.Get<Window>().SetClipboard(app.Get<Mini>().GetNormalShareQuery());
    app.loop.Delay(*this, shareSeconds, [this] { app.loop.Run(*this, Claim()); });
}

void OnboardingTaskRow::Notification() {
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringTitle = "打开通知";
    alert.stringContent = "1、点下方「打开通知」\n2、开启所有开关\n3、选中「总是保持以上选择」";
    alert.stringButton = "打开通知";
    alert.OnClick = WeakCallback(*this, [this] { app.loop.Run(*this, Claim()); });
}

Task<> OnboardingTaskRow::Claim() {
    if (std::exchange(isClaiming, true)) co_return;
    const auto claimed =
        co_await app.Get<Account>().Execute<OnboardingUpdateRequest>(task.indexServer);
    isClaiming = false;
    if (!claimed) co_return ToastPlayer(app, "领取奖励遇到了一些问题……");
    ShowAlert(app, "获得了 <sprite name=\"moon\">" + std::to_string(moonForTask) + " 月尘！");
}

class OnboardingTaskList : public TableView<OnboardingTask> {
public:
    explicit OnboardingTaskList(Object& object) : TableView(object), ui(app.Get<UiKit>()) {
        padding = glm::vec2(ui.Dp(2));
        app.Get<Data>().account.Watch(*this, &StructMe::dream, [this](const StructDream& dream) {
            if (dream.onboarding.size() == 8)
                tableData = {subscribe, homePage, share, notification};
            UpdateContents();
        });
    }

private:
    Cell& MakeCell(Object& object) override { return object.Add<OnboardingTaskRow>(); }
    float CellHeightAtIndex(int index) const override {
        return ui.Dp(index + 1 < std::ssize(tableData) ? 11 : 10);
    }

    const UiKit& ui;
};

}  // namespace

void OpenOnboarding(App& app) {
    constexpr float height = 47;
    Open<PanelDialog<OnboardingTaskList>>(app, "Onboarding", height);
}

void UnableToNotify(App& app) {
    ShowAlert(app, "1、点击右上角「･･･」\n2、点击「设置」\n3、点击「订阅消息」接受通知",
              "无法打开通知");
}
