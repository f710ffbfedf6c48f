#include "engine/core/Settings.h"
#include "engine/screen/3d/Camera.h"
#include "engine/screen/Vibration.h"
#include "engine/sound/Audio.h"
#include "engine/sound/Music.h"
#include "game/account/Account.h"
#include "game/chat/ImClient.h"
#include "game/data/AppVersion.h"
#include "game/data/Data.h"
#include "game/data/GSubjects.h"
#include "game/home/view/CommunityGroup.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/home/view/SettingsRows.h"
#include "game/match/view/AlertFriendsVsInvite.h"
#include "game/platform/Sdks.h"
#include "game/profile/ParsedPlayerId.h"
#include "game/profile/view/ChangeLook.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OpenLink.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/RunInScene.h"
#include "game/ui/view/Screen.h"
#include "game/ui/view/SoundSwitches.h"

namespace {

class SettingsScreen : public Screen {
public:
    explicit SettingsScreen(Object& object) : Screen(object) { titleContent = "设置"; }
    void Start() override;

private:
    void AddSwitchRows(SettingsRows& rows);
    void AddDocumentRows(SettingsRows& rows);
    void AddAccountRows(SettingsRows& rows);
    void AddVersionRow(SettingsRows& rows);

    void ExplainRewardForSharingVideo();
    void OpenGameRatingPage();
    void ConfirmLogout();
};

void SettingsScreen::Start() {
    Screen::Start();
    SettingsRows rows(holder);
    rows.AddButton("changeLook", "调整外观", [this] {
        PlaySFX(app, "tap");
        Open<ChangeLookScreen>(app, "VCChangeLook").Show();
    });
    rows.EndRowGroup();
    AddSwitchRows(rows);
    AddDocumentRows(rows);
    AddAccountRows(rows);
    rows.AddCentredButton("logout", "退出登录", [this] { ConfirmLogout(); });
    rows.EndRowGroup();
    AddVersionRow(rows);
}

void SettingsScreen::AddSwitchRows(SettingsRows& rows) {
    const auto& music = app.Get<Music>();
    const auto& audio = app.Get<Audio>();
    auto& vibration = app.Get<Vibration>();
    rows.AddSwitch(
        "music", "音乐", [&music] { return music.musicOn; },
        [this](bool on) { SetMusicEnabled(app, on); });
    rows.AddSwitch(
        "sfx", "音效", [&audio] { return audio.sfxOn; },
        [this](bool on) { SetSFXEnabled(app, on); });
    rows.AddSwitch(
        "vibration", "振动", [&vibration] { return vibration.IsEnabled(); },
        [&vibration](bool on) { vibration.SetEnabled(on); });
    rows.EndRowGroup();
}

void SettingsScreen::AddDocumentRows(SettingsRows& rows) {
    const std::string& host = app.Get<Api>().host;
    rows.AddButton("userAgreement", "用户协议",
                   [this, host] { OpenWeb(app, host + "/userAgreement"); });
    rows.AddButton("privacyPolicy", "隐私政策",
                   [this, host] { OpenWeb(app, host + "/privacyPolicy"); });
    rows.AddButton("credits", "制作名单", [this] { OpenCreditsScreen(app); });
    rows.EndRowGroup();
}

void SettingsScreen::AddAccountRows(SettingsRows& rows) {
    rows.AddButton("diffuse", "邀请好友", [this] {
        PlaySFX(app, "tap");
        AlertInviteAndFriendsLoadAsync(app, FriendsVsType::Invite);
    });
    // players who publish a video about the game get their reward in the players' chat group
    if (app.Get<CommunityGroup>().HasChatGroupLink())
        rows.AddButton("video", "发视频得月尘", [this] { ExplainRewardForSharingVideo(); });
    if (app.Get<Settings>().Has("ReviewLink"))
        rows.AddButton("review", "去评价", [this] { OpenGameRatingPage(); });
    rows.AddButton("account", "账号管理", [this] { OpenAccountScreen(app); });
    rows.EndRowGroup();
}

void SettingsScreen::ExplainRewardForSharingVideo() {
    auto& alert = Open<Alert>(app, "Alert");
    alert.stringTitle = "发视频得月尘";
    alert.stringContent =
        "发布澄屿视频并获得 500 点赞，<br>可获得 <sprite name=\"moon\">1000 月尘奖励！";
    alert.stringButton = "进群咨询";
    alert.showCloseButton = true;
    alert.OnClick = [&app = app] { app.Get<CommunityGroup>().Open(); };
}

void SettingsScreen::OpenGameRatingPage() {
    ToastPlayer(app, "正在打开评价页");
    app.loop.Delay(*this, 0.3,
                   [this] { OpenLink(app, app.Get<Settings>().GetText("ReviewLink")); });
}

// Waits before a sign-out until all chat messages, likes and account changes have been sent. Stops
// waiting when the network is too slow. Time while the app is suspended does not count.
static Task<> AwaitPendingRequests(App& app) {
    const double deadline = app.loop.clock.time + 2 * app.Get<Api>().timeout;
    const auto canStopWaiting = [&app, deadline] {
        const bool isDone = app.Get<Account>().HasNonePending() &&
                            !app.Get<ImClient>().IsSendingMessages() &&
                            app.Get<GSubjects>().relation.unconfirmedLikes.empty();
        return isDone || app.loop.clock.time >= deadline;
    };
    if (!canStopWaiting()) co_await Until(app.loop, canStopWaiting);
}

static Task<> SignOut(App& app) {
    co_await WithLoadingOverlay(app, AwaitPendingRequests(app));
    app.Get<PushClient>().TurnOffPush();
    Logout(app);
}

void SettingsScreen::ConfirmLogout() {
    auto& sheet = Open<ActionSheet>(app, "ActionSheet");
    sheet.actions = {{"再见啦，澄屿", [&app = app] { RunInScene(app, SignOut(app)); }}};
}

void SettingsScreen::AddVersionRow(SettingsRows& rows) {
    const int id = app.Get<Data>().MyUserId() + displayedIdOffset;
    Rect& version = rows.AddSettingsText(
        "Version", "ID " + std::to_string(id) + "  (" + std::string(appVersion) + ")");
    const auto pressedAt = std::make_shared<double>(0);
    version.onDown = [this, pressedAt] { *pressedAt = app.loop.clock.realTime; };
    version.onUp = [this, pressedAt] {
        if (app.loop.clock.realTime - *pressedAt > 0.5) ToastPlayer(app, "愿你今晚也有好梦");
    };
}

}  // namespace

void OpenSettingsScreen(App& app) { Open<SettingsScreen>(app, "VCSettings").Show(); }
