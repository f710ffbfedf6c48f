#include "game/home/view/MainScene.h"

#include "engine/core/AssetGroups.h"
#include "engine/core/Storage.h"
#include "engine/core/WorldTime.h"
#include "engine/screen/Vibration.h"
#include "engine/screen/sound/Audio.h"
#include "engine/screen/sound/Music.h"
#include "game/account/Account.h"
#include "game/account/requests/InviteRequests.h"
#include "game/chat/ImClient.h"
#include "game/chat/view/Messages.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/GSubjects.h"
#include "game/data/GameDay.h"
#include "game/data/HeldRecords.h"
#include "game/equipment/Changes.h"
#include "game/equipment/view/Me.h"
#include "game/guild/war/GuildWarService.h"
#include "game/guild/war/view/GuildWarScreen.h"
#include "game/home/Achievements.h"
#include "game/home/LevelGates.h"
#include "game/home/LookScores.h"
#include "game/home/NewDay.h"
#include "game/home/Progress.h"
#include "game/home/view/MoreScreen.h"
#include "game/home/view/Notification.h"
#include "game/home/view/OfferStrip.h"
#include "game/home/view/OnlineVisible.h"
#include "game/home/view/RewardVFX.h"
#include "game/home/view/SettingsScreen.h"
#include "game/home/view/Ways.h"
#include "game/kit/view/Alert.h"
#include "game/kit/view/OneClick.h"
#include "game/kit/view/PlaySFX.h"
#include "game/kit/view/Reach.h"
#include "game/kit/view/Screen.h"
#include "game/match/InviteService.h"
#include "game/match/view/FriendsVsScreen.h"
#include "game/profile/view/ProfileEarth.h"
#include "game/ranks/PvpService.h"
#include "game/ranks/SeasonalRankService.h"
#include "game/start/Sdks.h"
#include "game/start/view/LoadScene.h"
#include "game/store/PayService.h"
#include "game/store/view/MoonDust.h"
#include "game/store/view/Store.h"

static void AddMessages(Rect& page) {
    const auto& ui = page.app.Get<UiKit>();
    page.AddChild("column")
        .setTransform(ui.Dp(43), page.size.y, ui.Dp(2) + ui.xPad(), 0)
        .Add<Messages>();
    page.AddChild("OnlineVisible").Add<OnlineVisible>();
}

template <class Page>
static void AddColumn(Rect& page) {
    const auto& ui = page.app.Get<UiKit>();
    const float width = ui.screenWidthPad();
    page.AddChild("column").setTransform(width, page.size.y, ui.xPad(), 0).Add<Page>();
}

// The tabs from the left. The isle lies below the one without a background.
static constexpr struct {
    const char* name;
    void (*fill)(Rect& page);
} tabs[] = {
    {"Store", [](Rect& page) { page.Add<Store>(); }},
    {"Me", AddColumn<Me>},
    {"Home", [](Rect& page) { page.Add<Home>(); }},
    {"Message", AddMessages},
    {"Profile", AddColumn<ProfileEarth>},
};

MainScene::MainScene(Object& scene)
    : Component(scene),
      isle(scene.AddChild("isle").Add<HomeIsle>()),
      ui(app.Get<UiKit>()),
      data(app.Get<Data>()),
      canvas(scene.AddChild("canvas").Add<Rect>()),
      main(canvas.AddChild("main").setTransform(ui.screenWidth, ui.screenHeight, 0, 0)),
      background(main.AddChild("background")),
      display(main.AddChild("Display")),
      tabbar(main.AddChild("Tabbar")),
      status(main.AddChild("Status")) {
    ui.SetCanvas(canvas);
    isle.size = 0.95f * ui.screenWidthPad() / ui.screenWidth;  // clear of the button below it
    isle.above = 0.03f;
    Dress();
    background.setTransform(ui.screenWidth, ui.screenHeight, 0, 0).Add<Image>("", UiKit::page);
    SetDisplay();
    SetTabbar();
    SetStatus();
    GoToHome();
    // A screen that ends with this scene has nothing left to uncover.
    app.Get<Screens>().vcState.Listen(*this, [this](VCState state) {
        if (state != VCState::DESTROYED) ShowBelow();
    });
}

void MainScene::OnDestroy() { app.Get<GSubjects>().ResetWhenLeaveMainScene(); }

// How the last fights have ended, as soon as the game server can be reached.
static Task<> SendKeptReports(App& app) {
    constexpr double rest = 10;
    while (true) {
        Task<SeasonalRankService::Answer> duel = app.Get<SeasonalRankService>().SendKeptReport();
        const SeasonalRankService::Answer duelTold = co_await duel;
        Task<Outcome<>> attack = app.Get<GuildWarService>().SendKeptReport();
        const Outcome<> attackTold = co_await attack;
        if (duelTold.ending != Ending::NoAnswer && attackTold.ending != Ending::NoAnswer) co_return;
        co_await Seconds(app.loop, rest);
    }
}

void MainScene::Start() {
    AwakeSDK(app);
    app.Get<Storage>().SetInt("accept", 1);  // who comes here has agreed
    app.Get<Touch>().SetIndex0();
    app.Get<Music>().Play(Music::Track::MAIN);
    data.account.Watch(*this, &StructMe::profile, [this](const auto&) { UpdateStatus(); });
    // What a battle needed, now that nothing of it is shown any more.
    app.loop.Delay(*this, 0, [this] { app.Get<AssetGroups>().UnloadABFromBattleScene(); });
    data.me->equipLook.rxChanged.Listen(*this, [this](const auto&) { hasNewClothes = true; });
    FollowTeam();
    RegisterAchievements();
    CountNews();
    app.Get<ImClient>().unread.Watch(
        *this, [this](int number) { BadgeOf(BadgeType::MESSAGE).Set(number); });
    app.ProvideIn<LookScoreService>(object);
    object.Add<NewDay>();
    app.loop.Run(*this, SendKeptReports(app));
    app.loop.Run(*this, Arrive());
}

// Nothing opens before the player has seen where they are.
Task<> MainScene::Arrive() {
    co_await Until(app.loop, [this] { return LoadScene::HasBeenRead(app); });
    FirstMain();
    co_await MainSceneToVC();
}

// An offer never covers what the last battle has brought, nor an achievement, nor whatever the
// player does meanwhile: all that ends first, and a breath is taken.
static Task<> MakeOffer(App& app, const Object& canvas, PopupType offer) {
    static constexpr double breath = 1.2, usual = 0.3;
    const auto isCalm = [&app, &canvas] {
        return !canvas.Child("RewardVFX") && !canvas.Child("Notification") &&
               app.Get<Touch>().GetCurrIndex() == 0;
    };
    do {
        if (!isCalm()) {
            co_await Until(app.loop, isCalm);
            co_await Seconds(app.loop, breath);
        }
        co_await Seconds(app.loop, usual);
    } while (!isCalm());
    AlertOffer(app, offer, false);
}

void MainScene::FirstMain() {
    const auto* battle = app.Find<BattleData>();
    const bool isFirst = std::exchange(data.isFirstLaunchMainScene, false);
    LastBattle last;
    const bool isInTeam = app.Get<InviteService>().HasPaired();  // and has other plans
    if (battle && data.safeQuitFlag && !isInTeam) last = battle->info.resultClient;
    Reward();
    const std::int64_t now = app.Get<WorldTime>().Now();
    if (const auto offer = app.Get<Offers>().Arrive(isFirst, last, now))
        app.loop.Run(*this, MakeOffer(app, canvas.object, *offer));
    if (!isFirst) return app.Get<PayService>().TellFound();
    app.Get<Api>().Tell<InviteClearRequest>();
    app.Get<PushClient>().HandOver();
    app.Get<PayService>().TellOfOpenOrders();
}

// A friend's invitation leads home, whatever the player was looking at.
void MainScene::FollowTeam() {
    auto& invites = app.Get<InviteService>();
    invites.joined.Listen(*this, [this](TeamPlayMode mode) {
        app.loop.Run(*this, app.Get<Screens>().DismissAllVCs(true, false));
        GoToHome();
        if (mode == TeamPlayMode::SNOWBALL) OpenFriendsVs(app);
    });
    invites.pairedUser.Watch(*this, [this, &invites, isFirst = true](const auto& partner) mutable {
        const bool hasJustJoined = !std::exchange(isFirst, false) && partner && invites.IsOwner();
        if (hasJustJoined) app.Get<Vibration>().Vibrate();
    });
}

// What the last battle brought, if the player left it by its own doors. It counts once.
void MainScene::Reward() {
    const auto* battle = app.Find<BattleData>();
    if (!battle || !std::exchange(data.safeQuitFlag, false) || !battle->Kind().brings) return;
    const RunResult reward = GainedSince(battle->info.accountBefore, data.account.Get());
    if (reward != RunResult{}) ShowReward(reward);
}

void MainScene::ShowReward(const RunResult& reward) {
    canvas.AddChild("RewardVFX").Add<RewardVFX>(*this, reward);
}

// Some battles lead back to the screen that they were started from. The picture of the way home
// stays until that covers the scene.
Task<> MainScene::MainSceneToVC() {
    auto* battle = app.Find<BattleData>();
    const auto open = [&]() -> void (*)(App&) {
        switch (battle ? battle->info.resultClient : ResultUIType::NONE) {
            case ResultUIType::WINRANK:
            case ResultUIType::LOSERANK:
                return OpenSeasonalRank;
            case ResultUIType::WINGUILDWAR:
                return OpenGuildWar;
            case ResultUIType::WINFRIENDPK:
            case ResultUIType::LOSEFRIENDPK:
                return OpenFriendsVs;
            default:
                return nullptr;
        }
    }();
    if (open) {
        battle->info.resultClient = ResultUIType::NONE;
        open(app);
        const double latest = app.loop.clock.time + 1;
        co_await Until(
            app.loop, [&] { return app.loop.clock.time >= latest || !main.object.IsSelfActive(); });
    }
    LoadScene::FadeCanvas(app);
}

// --- pages and tabs

void MainScene::SetDisplay() {
    const float top = ui.getStatusHeight() + ui.getiPhoneXTop();
    const float height = ui.screenHeight - ui.getiPhoneXBottom() - ui.getTabbarHeight() - top;
    display.setTransform(countTabs * ui.screenWidth, height, 0, top);
    for (int i = 0; i < countTabs; ++i) {
        pages[i] = &display.AddChild(tabs[i].name)
                        .setTransform(ui.screenWidth, height, float(i) * ui.screenWidth, 0);
        tabs[i].fill(*pages[i]);
    }
    home = pages[middle]->object.Find<Home>();
    isle.dragArea = home->scene;
}

void MainScene::SetTabbar() {
    const float height = ui.getTabbarHeight() + ui.getiPhoneXBottom();
    tabbar.setTransform(ui.screenWidth, height, 0, ui.screenHeight - height);
    tabbar.Add<Image>("", UiKit::white);
    tabbar.AddChild("tabbarLine")
        .setTransform(ui.screenWidth, ui.lineHeight, 0, 0)
        .Add<Image>("", UiKit::blackLight);
    static constexpr BadgeType none = BadgeType(-1);
    static constexpr BadgeType badgeOf[] = {BadgeType::STORE, none, none, BadgeType::MESSAGE,
                                            BadgeType::PROFILE};
    float left = ui.xPad();
    for (int i = 0; i < countTabs; ++i) {
        const float width = ui.Dp(i == middle ? 15 : 8);
        Rect& button = tabbar.AddChild(tabs[i].name).setTransform(width, ui.Dp(7), left, 0);
        left += width;
        faces[i] = &button.Add<Image>("tabHome");
        button.onClick = [this, i] { SwitchTabbar(tabs[i].name, true); };
        if (badgeOf[i] != none)
            badges[int(badgeOf[i])] = &button.AddChild("badge").Add<Badge>(badgeOf[i]);
    }
}

void MainScene::SwitchTabbar(std::string_view nameTabbar, bool playSFX) {
    int index = -1;
    for (int i = 0; i < countTabs; ++i) {
        const bool isSelected = nameTabbar == tabs[i].name;
        if (isSelected) index = i;
        pages[i]->Show(isSelected);
        if (i != middle)
            faces[i]->picture = std::string("tab") + tabs[i].name + (isSelected ? "Selected" : "");
    }
    if (playSFX) app.Get<Audio>().PlayMediumNoDelay("tab", false, AssetGroups::UIType::ALL);
    if (index >= 0) display.setXLeft(float(-index) * ui.screenWidth);
    selected = index;
    ShowBelow();
    EasterEgg(index);
}

Store& MainScene::GoToStore() {
    SwitchTabbar("Store", true);
    return *pages[0]->object.Find<Store>();
}

void MainScene::Dress() {
    shown = data.me->avatar;
    hasNewClothes = false;
    isle.player.hasDressed = false;
    isle.player.Show(*data.me);
}

// Nothing is drawn that nobody sees.
void MainScene::ShowBelow() {
    const bool isCovered = isHidden || app.Get<Screens>().CoverScene();
    main.Show(!isCovered);
    background.Show(selected != middle);
    const bool showsIsle = !isCovered && selected == middle;
    if (showsIsle && data.me && (hasNewClothes || data.me->avatar != shown)) Dress();
    isle.object.SetActive(showsIsle);
    if (showsIsle && !isle.stage.isOn) isle.FaceUs();
    isle.stage.isOn = showsIsle;
}

void MainScene::Cover(bool on) {
    isHidden = on;
    ShowBelow();
}

void MainScene::EasterEgg(int index) {
    static constexpr int profile = 4, taps = 5;
    static constexpr std::int64_t lastEarly = 1735660799;  // the end of 2024 in China
    countTapMe = index == profile ? countTapMe + 1 : 0;
    if (countTapMe < taps) return;
    countTapMe = 0;
    auto& alert =
        ShowAlert(app, "你在澄屿的第一秒\n" + TimestampToDateTime(data.me->timeCreate), "彩蛋");
    alert.stringImage = "500";
    if (data.me->timeCreate <= lastEarly)
        alert.stringContent += "\n<sprite name=\"star\"> 澄屿最早的一批玩家 <sprite name=\"star\">";
}

// --- the player's dust, and the ways to settings and more

void MainScene::SetStatus() {
    status.setTransform(ui.Dp(43), ui.getStatusHeight(), ui.Dp(2) + ui.xPad(), ui.getiPhoneXTop());
    Rect& settings = status.AddChild("Settings").Place(4, 4, 39.5f, 1);
    settings.Add<Image>("settings");
    Reach(settings, {0, 0.5f});
    OneClickRx(settings, [this] {
        PlaySFX(app, "tap");
        OpenSettings(app);
    });
    Rect& more = status.AddChild("More").Place(4, 4, 35.5f, 1);
    more.Add<Image>("homeMore");
    Reach(more, {1, 0.5f});
    OneClickRx(more, [this] {
        PlaySFX(app, "tap");
        OpenMore(app);
    });
    starDustNumber = AddCounter("StarDust", "star", [this] { AlertStar(); }).object.Find<Label>();
    moonDustNumber = AddCounter("MoonDust", "moon", [this] { AlertMoon(); }).object.Find<Label>();
    UpdateStatus();
}

Rect& MainScene::AddCounter(const char* name, const char* picture, std::function<void()> alert) {
    Rect& icon = status.AddChild(name);
    icon.Add<Image>(picture);
    Rect& number = status.AddChild(name + std::string("Number"));
    number.Add<Label>("", ui.Font(15, UiKit::title, Align::Left, true)).wraps = false;
    icon.onClick = number.onClick = [alert = std::move(alert)] { alert(); };
    Reach(icon);
    Reach(number);
    icon.Show(picture != std::string_view("moon") || !data.inReview);
    number.Show(icon.object.IsSelfActive());
    return number;
}

void MainScene::UpdateStatus() {
    if (!data.me) return;
    moonDustNumber->text = std::to_string(data.me->moon);
    SetStarNumber(data.me->star - home->onItsWay.star);
}

void MainScene::SetStarNumber(int number) {
    starDustNumber->text = std::to_string(number);
    SetStarAndMoon();
}

void MainScene::SetStarAndMoon() {
    const float side = ui.Dp(4), top = ui.Dp(1);
    float left = 0;
    for (Label* number : {starDustNumber, moonDustNumber}) {
        const bool isStar = number == starDustNumber;
        Rect& icon = *status.object.Child(isStar ? "StarDust" : "MoonDust")->Find<Rect>();
        const float width = number->Preferred().x;
        icon.setTransform(side, side, left, top);
        number->rect.setTransform(width, side, left + side, top);
        left += side + width + ui.Dp(1);
    }
}

void MainScene::AlertStar() {
    auto& alert =
        ShowAlert(app, "星尘可开启星尘宝箱，\n赢得战斗可获得星尘。", "<sprite name=\"star\">星尘");
    alert.stringButton = "去开启";
    alert.OnClick = [this] { GoToStore().ScrollToStarChests(); };
}

void MainScene::AlertMoon() {
    PlaySFX(app, "tap");
    Open<MoonDust>(app, "MoonDust");
}

// --- achievements

// What the player has not seen on their own page: achievements, and fights with their boss.
void MainScene::CountNews() {
    auto& achievements = app.Get<AchievementService>();
    auto& fights = app.Get<PvpService>();
    const auto& prefs = app.Get<GPlayerPrefs>();
    achievements.hasReadCount.Set(prefs.achievementsUnreadCount.Get());
    fights.rxPvpRecordsUnreadCount.Set(prefs.pvpRecordsUnreadCount.Get());
    const auto count = [this, &achievements, &fights] {
        // Until their boss awakes, players have no list of its fights.
        const bool hasBoss = GetPvpModeEnable(app.Get<Tables>(), data.me->medal.Get());
        BadgeOf(BadgeType::PROFILE)
            .Set(std::max(achievements.GetUnReadCount(), 0) +
                 (hasBoss ? fights.rxPvpRecordsUnreadCount.Get() : 0));
    };
    achievements.hasReadCount.Watch(*this, [&prefs, count](int number) {
        prefs.achievementsUnreadCount.Set(number);
        count();
    });
    fights.rxPvpRecordsUnreadCount.Watch(*this, [&prefs, count](int number) {
        prefs.pvpRecordsUnreadCount.Set(number);
        count();
    });
    data.me->achievementItems.Watch(*this, [count](const auto&) { count(); });
    fights.RefreshPvpRecordsUnreadCountAsync();
}

void MainScene::RegisterAchievements() {
    object.Add<NewAchievements>().met.Listen(
        *this, [this](int id) { app.loop.Run(*this, NewAchievement(id)); });
}

Task<> MainScene::NewAchievement(int id) {
    Task<Outcome<>> asked = app.Get<Account>().Do<VerifyAchievementRequest>(id);
    const Outcome<> earned = co_await asked;
    if (!earned || !data.me) co_return app.log.LogWarning("新达成成就失败：" + std::to_string(id));
    co_await Seconds(app.loop, 0.3);
    // A chest that is being opened has the player's whole attention; so have an offer and each
    // achievement.
    co_await Until(app.loop, [this] {
        return !canvas.object.Child("Gacha") && !canvas.object.Child("Notification") &&
               !canvas.object.Child("Alert");
    });
    for (const AchievementItem& item : data.me->achievementItems.Get())
        if (item.id == id) ShowAchievementNotification(app, item);
}
