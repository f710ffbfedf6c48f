#include "game/store/view/Alert4SevenDays.h"

#include "game/account/Account.h"
#include "game/account/MessageDisplay.h"
#include "game/account/requests/StoreRequests.h"
#include "game/data/Data.h"
#include "game/data/MyAccount.h"
#include "game/data/Progress.h"
#include "game/store/ChestRules.h"
#include "game/store/StoreChanges.h"
#include "game/store/view/ChestAlert.h"
#include "game/store/view/Gacha.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/TextOutline.h"

static std::string GetGiftPicture(const SevenGiftItem& gift) {
    const bool isClaimed = gift.state == GiftState::UnlockClaimed;
    if (gift.day == 7) return isClaimed ? "moonChest800SevenDaysDone" : "moonChest800SevenDays";
    if (isClaimed) return "StarDreamDone";
    return gift.type == GiftItemType::Moon ? "moonChest55SevenDays" : "StarDream";
}

static std::string GetGiftText(const SevenGiftItem& gift) {
    switch (gift.state) {
        case GiftState::PendingUnlock:
            return "明天解锁";
        case GiftState::UnlockUnableClaimed:
            return "胜场 " + std::to_string(gift.progress) + "/" + std::to_string(winsForGift);
        case GiftState::UnlockPendingClaimed:
            return "领取";
        case GiftState::UnlockClaimed:
            return "已领取";
        default:
            return "";
    }
}

// Adds a bar that shows the number of wins, or that the player can claim the gift.
static void AddGiftProgress(Rect& bar, const SevenGiftItem& gift) {
    const auto& ui = bar.app.Get<UiKit>();
    const bool isReady = gift.state == GiftState::UnlockPendingClaimed;
    bar.Add<Image>("", UiKit::gray).cornerRadius = bar.size.y / 2;
    Rect& inner = bar.AddChild("current").setTransform(bar.size.x, bar.size.y, 0, 0);
    auto& current = inner.Add<Image>("", isReady ? UiKit::green : UiKit::blue);
    current.cornerRadius = bar.size.y / 2;
    current.fillMode = Image::FillMode::FromLeft;
    current.fillAmount = isReady ? 1 : float(gift.progress) / winsForGift;
    auto& text =
        bar.AddChild("text")
            .setTransform(bar.size.x, bar.size.y, 0, 0)
            .Add<Label>(GetGiftText(gift),
                        ui.Font(13, isReady ? UiKit::white : UiKit::title, Align::Centre, true));
    isReady ? AddOutline(text, UiKit::green) : AddWhiteOutline(text);
}

static bool HasGiftProgress(GiftState state) {
    return state == GiftState::UnlockUnableClaimed || state == GiftState::UnlockPendingClaimed;
}

static void AddDayTitle(Rect& cell, const SevenGiftItem& gift) {
    if (gift.state == GiftState::Locked || gift.state == GiftState::UnlockClaimed) return;
    const auto& ui = cell.app.Get<UiKit>();
    Rect& badge = cell.AddChild("day").Place(5, 2, 0.6f, 0.6f);
    const Color color = HasGiftProgress(gift.state) ? UiKit::orange : UiKit::no;
    badge.Add<Image>("", color).cornerRadius = ui.Dp(1);
    AddOutline(badge.Add<Label>("第 " + std::to_string(gift.day) + " 天",
                                ui.Font(10, UiKit::white, Align::Centre, true)),
               color);
}

static void ShowNormalGift(Rect& cell, const SevenGiftItem& gift) {
    const auto& ui = cell.app.Get<UiKit>();
    cell.AddChild("image").Place(12.25f, 11, 0, 0).Add<Image>(GetGiftPicture(gift));
    if (HasGiftProgress(gift.state))
        AddGiftProgress(cell.AddChild("progress").Place(10.25f, 2.4f, 1, 11.8f), gift);
    else if (gift.state == GiftState::Locked)
        cell.AddChild("lock").Place(3, 3, 4.625f, 11.5f).Add<Image>("attribute/k18");
    else
        cell.AddChild("btnClaim")
            .Place(12.25f, 4, 0, 11)
            .Add<Label>(GetGiftText(gift), ui.Font(13, UiKit::faded, Align::Centre, true));
    AddDayTitle(cell, gift);
}

static void ShowFinalGift(Rect& cell, const SevenGiftItem& gift) {
    const auto& ui = cell.app.Get<UiKit>();
    const bool isLocked = gift.state == GiftState::Locked;
    cell.AddChild("image")
        .Place(13.6f, 12.25f, 0, 0)
        .Add<Image>(GetGiftPicture(gift))
        .cornerRadius = ui.Dp(1);
    const Align align = isLocked ? Align::Left : Align::Centre;
    auto& title = cell.AddChild("title").Add<Label>(isLocked ? "第 7 天奖励" : "终极奖励",
                                                    ui.Font(15, UiKit::title, align, true));
    isLocked ? title.rect.Place(22, 3, 15.25f, 2) : title.rect.Place(26.5f, 3, 12.25f, 3);
    if (HasGiftProgress(gift.state)) {
        AddGiftProgress(cell.AddChild("progress").Place(16, 2.4f, 17.5f, 7), gift);
    } else {
        Rect& subtitle = cell.AddChild("subtitle");
        isLocked ? subtitle.Place(22, 5, 15.25f, 5.25f) : subtitle.Place(7, 2, 22, 7);
        subtitle
            .Add<Label>(isLocked ? "价值 <sprite name=\"moon\">1000 月尘，每个宝箱\n有 " +
                                       GetLegendItemOddsText() +
                                       " 概率开出 <color=#FFA867>传说</color> 装备"
                                 : GetGiftText(gift),
                        ui.Font(13, UiKit::black, align))
            .wrapsLines = false;
    }
    AddDayTitle(cell, gift);
}

void Alert4SevenDays::Start() {
    card.color = UiKit::page;
    Open(55.25f);
    AddTitle(title, 3.75f);
    AddInfoButton();
    Rect& content = holder.AddChild("content").Place(43, 44, 0, 9.25f);
    for (int day = 1; day <= 6; ++day) {
        const auto column = float((day - 1) % 3), row = float((day - 1) / 3);
        AddGift(content.AddChild("SevenDaysCellNormal")
                    .Place(12.25f, 15, 2.125f + 13.25f * column, 16 * row),
                day);
    }
    AddGift(content.AddChild("SevenDaysCellFinal").Place(38.75f, 12.25f, 2.125f, 32), 7);
    app.Get<Data>().account.Watch(*this, &StructMe::sevenDays, [this](const auto& gifts) {
        if (!gifts.ongoing) Close();  // there are no more gifts
    });
}

void Alert4SevenDays::AddInfoButton() {
    Rect& infoButton = holder.AddChild("tip");
    infoButton.setTransform(ui.Dp(4), ui.Dp(4), ui.Dp(12.5f), true, ui.Dp(3.25f), false);
    infoButton.Add<Image>("info56");
    OnTap(infoButton,
          [this] { ShowAlert(app, GetFirstWeekGiftRulesText(GetMyLevel(app)), "七日奖励"); });
}

void Alert4SevenDays::AddGift(Rect& cell, int day) {
    ui.Card(cell);
    app.Get<Data>().account.Watch(
        cell, &StructMe::sevenDays,
        [this, &cell, day, shown = WeakRef<Rect>()](const StructSevenDays& gifts) mutable {
            const SevenGiftItem gift = GetSevenDaysGifts(gifts)[day - 1];
            if (shown) shown->object.Destroy();
            shown = cell.AddChild("gift").setTransform(cell.size.x, cell.size.y, 0, 0);
            day == 7 ? ShowFinalGift(*shown, gift) : ShowNormalGift(*shown, gift);
            OneClickRx(cell, [this, gift] { HandleGiftClick(gift); });
        });
}

void Alert4SevenDays::HandleGiftClick(const SevenGiftItem& gift) {
    switch (gift.state) {
        case GiftState::UnlockUnableClaimed:
            return ToastPlayer(app, "胜场还没有集齐……");
        case GiftState::UnlockPendingClaimed:
            if (gift.type == GiftItemType::Star) return ShowGacha(app, GachaType::STARCHEST, 7);
            return app.loop.Run(*this, ClaimMoonChests());
        case GiftState::UnlockClaimed:
            return ToastPlayer(app, "已经领过了……");
        default:
            return ToastPlayer(app, "还没有解锁……");
    }
}

Task<> Alert4SevenDays::ClaimMoonChests() {
    const auto response =
        co_await WithLoadingOverlay(app, app.Get<Account>().Execute<ClaimMoonGiftOfSevenRequest>());
    if (!response) co_return ToastPlayer(app, "领取失败，网络连接坏了……");
    ShowChestAlert(app, "获得了月尘宝箱！").stringTitle = "领取成功";
}
