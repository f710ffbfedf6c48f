#include "game/home/view/Home.h"

#include "engine/core/Easing.h"
#include "engine/core/WallClock.h"
#include "game/account/Account.h"
#include "game/account/Api.h"
#include "game/account/requests/StoreRequests.h"
#include "game/data/DailyGifts.h"
#include "game/data/LevelGates.h"
#include "game/data/MyAccount.h"
#include "game/data/PlayerLevel.h"
#include "game/data/Progress.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/home/view/AlertGoodDream.h"
#include "game/home/view/CommunityGroup.h"
#include "game/home/view/HomeGuildButton.h"
#include "game/home/view/HomeTeam.h"
#include "game/home/view/OfferStrip.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/match/view/FriendsVsScreen.h"
#include "game/match/view/MatchButton.h"
#include "game/store/view/GiftScreen.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/LoadingScreen.h"
#include "game/ui/view/OneClick.h"

Home::Home(Object& object)
    : Component(object),
      dragArea(GetOrAddRect(object).AddChild("scene")),
      ui(app.Get<UiKit>()),
      data(app.Get<Data>()),
      tables(app.Get<Tables>()),
      page(GetOrAddRect(object)) {
    const float topInset = ui.getStatusHeight() + ui.getiPhoneXTop();
    dragArea.setTransform(page.size.x, page.size.y + topInset, 0, -topInset);
    dragArea.acceptsTouches = false;
    AddLevelWinsAndGiftButtons();
    AddOfferStrip();
    AddGameModeButtons();
    AddMatchButton();
}

void Home::Start() {
    app.Get<CommunityGroup>().FetchChatGroupLink();
    data.account.Watch(*this, &StructMe::dream,
                       [this, day = std::int64_t(-1)](const StructDream& dream) mutable {
                           if (std::exchange(day, dream.timeStamp) != dream.timeStamp) OnNewDay();
                           UpdateWinsButton();
                           UpdateGiftButton();
                       });
    data.me->medal.Watch(*this, [this](int) {
        ShowUnlockedGameModes();
        UpdateLevelButton();
    });
    // Skips the animation if the loading screen cannot close yet, because it would hide the
    // animation.
    if (LoadingScreen::CanCloseLoadingScreen(app)) AnimateButtonsIn();
}

static void AnimatePopIn(Rect& rect, double delay) {
    rect.scale = glm::vec2(0);
    rect.app.loop.Delay(rect, delay, [&rect] {
        AnimateValue<float>(
            rect.app.loop, rect, 0.5f, 1, 0.28,
            [&rect](float scale) { rect.scale = glm::vec2(scale); }, {}, EaseBack);
    });
}

void Home::AnimateButtonsIn() {
    double delay = 0.1;
    for (Rect* card : {&homeLv->holder, &homeTask->holder, &homeGift->holder, offerStrip,
                       buttonSnowballFight, buttonRank, buttonGuild, matchButton})
        if (card->object.IsSelfActive()) AnimatePopIn(*card, delay += 0.04);
}

std::int64_t Home::Now() const { return app.Get<WallClock>().Now(); }

void Home::AddLevelWinsAndGiftButtons() {
    using Type = HomeButton::TypeHomeButton;
    homeLv = &page.AddChild("homeLv").Add<HomeButton>(Type::LEVEL, "homeLevel");
    homeTask = &page.AddChild("homeTask").Add<HomeButton>(Type::TASK, "homeTask");
    homeGift = &page.AddChild("homeGift").Add<HomeButton>(Type::GIFT, "homeGift");
    homeGift->holder.SetVisible(!data.inReview);
    OnTap(homeLv->holder, [this] { OpenLevelScreenFromHome(); });
    OnTap(homeTask->holder, [this] { Open<AlertGoodDream>(app, "AlertGoodDreams"); });
    OnTap(homeGift->holder, [this] { OpenGiftScreen(app); });
    UpdateHomeButtons();
}

void Home::UpdateHomeButtons() {
    UpdateLevelButton();
    UpdateWinsButton();
    UpdateGiftButton();
}

void Home::OpenLevelScreenFromHome() {
    OpenPlayerLevelScreen(app);
    app.loop.Run(*this, WaitUntilNewLevelWasSeen());
}

// Waits until the game server knows that the player has seen the new level, and then updates the
// level button.
Task<> Home::WaitUntilNewLevelWasSeen() {
    const double deadline = app.loop.clock.realTime + app.Get<Api>().timeout;
    co_await Seconds(app.loop, 0.3);
    co_await Until(app.loop, [=, this] {
        return !data.me || !GetIsLevelUp(tables, GetShownMedals(), data.me->medalLast) ||
               app.loop.clock.realTime > deadline;
    });
    if (data.me) UpdateLevelButton();
}

void Home::UpdateLevelButton() {
    if (GetIsLevelUp(tables, GetShownMedals(), data.me->medalLast)) return homeLv->SetFull();
    const auto [level, span, gained] = GetLevel(tables, GetShownMedals());
    homeLv->SetNotFull(std::to_string(level) + " 级", float(gained) / float(span));
}

void Home::UpdateWinsButton() {
    const StructDream dream = GetShownWinCounters();
    if (HasWinChest(dream)) return homeTask->SetFull();
    homeTask->SetNotFull("胜场", float(dream.taskCount) / winsPerChest,
                         std::to_string(dream.taskCount) + "/" + std::to_string(winsPerChest));
}

void Home::DelayRewardDisplay(const RunReward& reward) {
    pendingReward = reward;
    UpdateHomeButtons();
}

void Home::ShowMedalsOfLastBattle() {
    const bool wasFull = GetIsLevelUp(tables, GetShownMedals(), data.me->medalLast);
    const PlayerLevel before = GetLevel(tables, GetShownMedals());
    const int medals = std::exchange(pendingReward.medal, 0);
    if (wasFull) return;
    homeLv->AddAnim(float(before.gained + medals) / float(before.span),
                    [this] { UpdateLevelButton(); });
}

int Home::GetShownMedals() const { return data.me->medal.Get() - pendingReward.medal; }

StructDream Home::GetShownWinCounters() const {
    StructDream dream = data.account.Get().dream;
    dream.taskCount -= pendingReward.wins;
    // Battles bring points. As soon as `gemCount` is high enough, points are exchanged for gem
    // chests. If fewer points are left than the last battle has brought, that battle has led to new
    // gem chests: hide them until its reward is shown.
    if (pendingReward.points > dream.gemCount) dream.gemChest -= winsPerChest;
    return dream;
}

void Home::ShowWinsOfLastBattle() {
    const bool wasFull = HasWinChest(GetShownWinCounters());
    pendingReward.wins = pendingReward.points = 0;
    if (wasFull) return;
    const StructDream dream = GetShownWinCounters();
    homeTask->AddAnim(dream.gemChest > 0 ? 1 : float(dream.taskCount) / winsPerChest,
                      [this] { UpdateWinsButton(); });
}

void Home::UpdateGiftButton() {
    if (IsGiftNotClaimed(data.account.Get().dream.giftStar, Now())) return homeGift->SetFull();
    homeGift->SetNotFull("每日礼物", GetDayProgress(Now()));
}

// Only a limited number of battles a day brings the full reward. Estimates from the account whether
// the player is below this limit, until the game server has sent the exact answer.
void Home::OnNewDay() {
    data.willRewardAsUnderBattleLimit = IsUnderBattleLimit(data.account.Get());
    app.loop.Run(*this, FetchBattleRewardLimit());
}

Task<> Home::FetchBattleRewardLimit() {
    const Response<TaskData> response = co_await app.Get<Api>().Call<ReturnFromBattleRequest>();
    if (response) data.willRewardAsUnderBattleLimit = response.data.willReward == 1;
}

void Home::AddOfferStrip() {
    offerStrip = &page.AddChild("Commercialize");
    offerStrip->Add<OfferStrip>();
}

Rect& Home::AddGameModeButton(const char* name, const char* icon, const char* text, float width) {
    Rect& entry = page.AddChild(name).Place(width, 8, 0, 10);
    ui.Card(entry);
    entry.Add<UiButton>(ButtonType::White);
    entry.AddChild("image").Place(3, 3, (width - 3) / 2, 1.25f).Add<Image>(icon);
    entry.AddChild("text")
        .Place(width, 2.5f, 0, 4.5f)
        .Add<Label>(text, ui.Font(13, UiKit::black, Align::Centre, true));
    return entry;
}

void Home::AddGameModeButtons() {
    buttonGuild = &AddGameModeButton("homeButtonGuild", "homeGuild", "公会", 8);
    buttonRank = &AddGameModeButton("homeSeasonalRank", "homeRank", "排位赛", 8);
    buttonSnowballFight = &AddGameModeButton("homeButtonFriendsVs", "homeFriends", "雪球大战", 10);
    buttonGuild->Add<HomeGuildButton>();
    OnTap(*buttonRank, [this] { OpenSeasonalRank(app); });
    OnTap(*buttonSnowballFight, [this] { OpenSnowballScreen(app); });
    if (!data.isProduction) AddTestBattleButton();
}

void Home::AddTestBattleButton() {
    Rect& button = AddGameModeButton("buttonHost", "homeHost", "试玩", 6);
    button.setXLeft(ui.Dp(9) + ui.xPad());
    OneClickRx(button, [this] { OnHost(app); });
}

// Shows the buttons of the game modes that the player's level unlocks, without gaps from right to
// left.
void Home::ShowUnlockedGameModes() {
    const int medal = data.me->medal.Get();
    const bool hasGuild = GetGuildModeEnable(tables, medal),
               hasPvp = GetPvpModeEnable(tables, medal);
    buttonGuild->SetVisible(hasGuild);
    buttonRank->SetVisible(hasPvp);
    const auto alignRight = [this](Rect& entry, float right) {
        entry.setXRight(ui.xPad() + ui.Dp(right));
    };
    alignRight(*buttonGuild, 2);
    alignRight(*buttonRank, 11);
    alignRight(*buttonSnowballFight, hasPvp ? 20 : hasGuild ? 11 : 2);
}

void Home::AddMatchButton() {
    const float y = page.size.y - ui.Dp(14);
    matchButton = &page.AddChild("MatchButton")
                       .setTransform(ui.Dp(22), ui.Dp(6), (ui.screenWidth - ui.Dp(22)) / 2, y);
    matchButton->Add<MatchButton>();
    page.Add<HomeTeam>();
}
