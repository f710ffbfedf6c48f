#include "game/home/view/HomeStatus.h"

#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/StructUser.h"
#include "game/home/view/MainScene.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/store/view/Store.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TextOutline.h"
#include "game/ui/view/TouchArea.h"

static void AlertStar(App& app) {
    auto& alert =
        ShowAlert(app, "星尘可开启星尘宝箱，\n赢得战斗可获得星尘。", "<sprite name=\"star\">星尘");
    alert.stringButton = "去开启";
    alert.OnClick = [&app] { app.Get<MainScene>().GoToStore().ScrollToStarChests(); };
}

static void AlertMoon(App& app) {
    if (app.Get<Data>().inReview) return void(ShowAlert(app, "月尘是澄屿的高级货币"));
    PlaySFX(app, "tap");
    OpenMoonDustOffers(app);
}

HomeStatus::HomeStatus(Object& object, const Home& home)
    : Component(object),
      ui(app.Get<UiKit>()),
      home(home),
      rect(GetOrAddRect(object)),
      star(AddCurrencyCounter("StarDust", "star", AlertStar)),
      moon(AddCurrencyCounter("MoonDust", "moon", AlertMoon)) {
    rect.setTransform(ui.Dp(43), ui.getStatusHeight(), ui.Dp(2) + ui.xPad(), ui.getiPhoneXTop());
    AddButton("Settings", "settings", 39.5f, 0, OpenSettingsScreen);
    AddButton("More", "homeMore", 35.5f, 1, OpenMoreScreen);
    const bool isStoreOpen = !app.Get<Data>().inReview;
    moon.icon.SetVisible(isStoreOpen);
    moon.number.rect.SetVisible(isStoreOpen);
    app.Get<Data>().account.Watch(*this, &StructMe::profile,
                                  [this](const auto&) { UpdateStatus(); });
}

HomeStatus::CurrencyCounter HomeStatus::AddCurrencyCounter(const char* name, const char* picture,
                                                           void (*onClick)(App& app)) {
    Rect& icon = rect.AddChild(name);
    icon.Add<Image>(picture);
    Label& number = rect.AddChild(name + std::string("Number"))
                        .Add<Label>("", ui.Font(15, UiKit::white, Align::Left, true));
    AddDarkOutline(number, 0.22f);  // so that white numbers are readable on white pages
    number.wrapsLines = false;
    icon.onClick = number.rect.onClick = [this, onClick] { onClick(app); };
    ExpandHitArea(icon);
    ExpandHitArea(number.rect);
    return {icon, number};
}

void HomeStatus::AddButton(const char* name, const char* picture, float x, float pivot,
                           void (*open)(App& app)) {
    Rect& button = rect.AddChild(name).Place(4, 4, x, 1);
    button.Add<Image>(picture);
    ExpandHitArea(button, {pivot, 0.5f});
    OnTap(button, [this, open] { open(app); });
}

void HomeStatus::UpdateStatus() {
    const auto& me = app.Get<Data>().me;
    if (!me) return;
    moon.number.text = std::to_string(me->moon);
    SetStarNumber(me->star - home.pendingReward.star);
}

void HomeStatus::SetStarNumber(int number) {
    star.number.text = std::to_string(number);
    SetStarAndMoon();
}

// Places the two counters next to each other. The width of each depends on its number.
void HomeStatus::SetStarAndMoon() {
    const float side = ui.Dp(4), top = ui.Dp(1);
    float left = 0;
    for (const CurrencyCounter& counter : {star, moon}) {
        const float width = counter.number.GetTextSize().x;
        counter.icon.setTransform(side, side, left, top);
        counter.number.rect.setTransform(width, side, left + side, top);
        left += side + width + ui.Dp(1);
    }
}
