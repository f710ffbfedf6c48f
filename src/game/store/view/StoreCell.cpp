#include "game/store/view/StoreCell.h"

#include "game/account/Account.h"
#include "game/account/MessageDisplay.h"
#include "game/data/Data.h"
#include "game/data/Looks.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/store/Chests.h"
#include "game/store/StoreChanges.h"
#include "game/store/view/Buying.h"
#include "game/store/view/Gacha.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/ItemAlert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/RedTag.h"
#include "game/ui/view/TextOutline.h"

// Colour behind the price of a pack of moon dust while its first purchase still brings more.
static constexpr Color firstPurchaseColor{1, 0.6f, 0.733f, 1};

static MoneyType GetMoneyType(TypeStore type, int index) {
    const bool isStar = type == TypeStore::STARDREAM || (type == TypeStore::GEMCASE && index == 0);
    return isStar ? MoneyType::Star : MoneyType::Moon;
}

// Returns the number of items, the amount of star dust or the number of gem fragments that an offer
// contains. Empty for other offers.
static std::string GetAmountText(TypeStore type, int index) {
    if (type == TypeStore::STARDREAM)
        return std::to_string(starChests[index].itemCount) + " 个装备";
    if (type == TypeStore::STAR) return std::to_string(StoreGain(index));
    if (type != TypeStore::GEMCASE) return "";
    const auto& [drawCount, draw] = gemCases[index];
    return std::to_string(drawCount * draw.min) + " ~ " + std::to_string(drawCount * draw.max);
}

StoreCell::StoreCell(Object& object, TypeStore type, int index)
    : Component(object),
      ui(app.Get<UiKit>()),
      type(type),
      index(index),
      price{GetMoneyType(type, index), StoreCost(index, type)},
      cell(GetOrAddRect(object)) {
    ui.Card(cell);
    cell.Add<UiButton>(ButtonType::None);
    top = &cell.AddChild("top").Place(12.25f, 11, 0, 0).Add<Image>();
    amount = &cell.AddChild("amount")
                  .Place(12.25f, 2.2f, 0, 8.6f)
                  .Add<Label>(GetAmountText(type, index),
                              ui.Font(13, UiKit::title, Align::Centre, true));
    AddWhiteOutline(*amount);
    bottom = &cell.AddChild("bottom").Place(12.25f, 4, 0, 11).Add<Image>("priceBar");
    bottom->ninePatchCornerSize = ui.Dp(1);
    priceText =
        &bottom->rect.AddChild("price")
             .Place(12.25f, 3.6f, 0, 0)
             .Add<Label>(type == TypeStore::MOON ? ShowPrice(price.amount) : GetPriceText(price),
                         ui.Font(15, UiKit::white, Align::Centre, true));
    if (type == TypeStore::PROMO) AddPromotion();
    textNote = &AddRedTag(cell.AddChild("note"));
    auto& data = app.Get<Data>();
    data.account.Watch(*this, &StructMe::dream, [this](const StructDream&) { Refresh(); });
    data.account.Watch(*this, &StructMe::promoList, [this](const auto&) { Refresh(); });
    data.account.Watch(*this, &StructMe::item, [this](const auto&) { Refresh(); });
    OnTap(cell, [this] { HandleStoreCellClick(); });
}

void StoreCell::AddPromotion() {
    imageEquip = &cell.AddChild("imageEquip").Place(7, 7, 2.625f, 2.6f).Add<Image>();
    AddStruckThroughPrice(cell.AddChild("priceBefore").Place(5, 2, 0.6f, 0.8f),
                          std::to_string(StoreCost(index, TypeStore::PROMOBEFORE)), UiKit::title,
                          UiKit::redDeep);
}

void StoreCell::Refresh() {
    SetPriceColor(price.type == MoneyType::Star ? UiKit::orange : UiKit::purple);
    textNote->rect.SetVisible(false);
    amount->rect.SetVisible(true);
    switch (type) {
        case TypeStore::PROMO:
            return RefreshPromotion();
        case TypeStore::STARDREAM:
            return RefreshStarChest();
        case TypeStore::MOON:
            return RefreshMoonDustPack();
        case TypeStore::STAR:
            top->picture = "Star" + std::to_string(index);
            return;
        default:
            top->picture = "GemCase" + std::to_string(index);
    }
}

void StoreCell::SetPriceColor(Color color) {
    bottom->color = color;
    AddOutline(*priceText, color);
}

void StoreCell::MarkProductAsBought() {
    amount->rect.SetVisible(false);
    top->picture = "StarDreamDone";
    SetPriceColor(UiKit::no);
}

void StoreCell::ShowCornerTag(const std::string& text, float width) {
    textNote->text = text;
    textNote->rect.Place(width, 2.5f, 13 - width, -0.5f).SetVisible(true);
}

void StoreCell::RefreshPromotion() {
    const auto& data = app.Get<Data>();
    const auto& offers = data.account.Get().promoList;
    cell.SetVisible(index < std::ssize(offers));
    if (index >= std::ssize(offers)) return;
    const StructPromo& offer = offers[index];
    imageEquip->rect.SetVisible(!offer.hasPurchased);
    if (offer.hasPurchased) return MarkProductAsBought();
    top->picture = index == 2 ? "promoOrange" : "promoPurple";
    imageEquip->picture = GetImageUri({.id = offer.itemId, .typeItem = offer.type});
    const bool isMaxLevel =
        HasMaxLevelItem(app.Get<Tables>(), data.account.Get().item, offer.itemId, offer.type);
    amount->text = isMaxLevel ? "已满级" : "";
    SetPriceColor(isMaxLevel ? UiKit::no : UiKit::purple);
}

void StoreCell::RefreshStarChest() {
    const auto& data = app.Get<Data>();
    const bool isOpened = IsOpenedToday(data.account.Get().dream, starChests[index]);
    if (isOpened) return MarkProductAsBought();
    top->picture = "StarDream";
    if (index == 0 && data.me && data.me->medal.Get() >= 1) ShowCornerTag("1", 3);
}

void StoreCell::RefreshMoonDustPack() {
    const StructDream& dream = app.Get<Data>().account.Get().dream;
    const bool isDouble = !dream.HasPurchaseDouble(index);
    top->picture = "Moon" + std::to_string(index) + (isDouble ? "Double" : "");
    amount->text = std::to_string(listMoonDust[index]);
    if (isDouble) {
        amount->text = "共 " + std::to_string(listMoonDustDouble[index]);
        SetPriceColor(firstPurchaseColor);
        return ShowCornerTag("双倍", 6);
    }
    if (!dream.HasAllPurchaseDouble()) return;
    if (index == 2) ShowCornerTag("畅销", 6);
    if (index == 5) ShowCornerTag("最超值", 7);
}

void StoreCell::HandleStoreCellClick() {
    switch (type) {
        case TypeStore::PROMO:
            return HandlePromotionClick();
        case TypeStore::STARDREAM:
            return HandleStarChestClick();
        case TypeStore::MOON:
            return Buy(app, *GetMoonDustIapProductByIndex(index));
        case TypeStore::STAR:
            return AskToBuy(
                app,
                "确定购买 <sprite name=\"star\">" + std::to_string(StoreGain(index)) + " 星尘吗？",
                price, [this] { app.loop.Run(*this, BuyStar()); });
        default:
            return AskToBuy(app, "确定购买宝石宝箱吗？", price,
                            [this] { ShowGacha(app, GachaType::GEM, index); });
    }
}

void StoreCell::HandlePromotionClick() {
    auto& data = app.Get<Data>();
    const StructPromo offer = data.account.Get().promoList.at(index);
    if (offer.hasPurchased) return ToastPlayer(app, "已经买过了……");
    if (HasMaxLevelItem(app.Get<Tables>(), data.account.Get().item, offer.itemId, offer.type))
        return ToastPlayer(app, "已经满级啦！");
    Alert* alert = ShowLookItemInfoAlert(app, {.id = offer.itemId, .typeItem = offer.type});
    if (!alert) return ToastPlayer(app, "更新游戏后就能购买了");
    // Update the alert when the offers change. On a new day, the item can have another price, or
    // may no longer be on offer.
    data.account.Watch(*alert, &StructMe::promoList, [=](const std::vector<StructPromo>& offers) {
        const auto now = std::ranges::find_if(offers, [&](const StructPromo& one) {
            return one.itemId == offer.itemId && one.type == offer.type && !one.hasPurchased;
        });
        const bool isOnOffer = now != offers.end();
        const Price price{MoneyType::Moon, isOnOffer ? now->price : 0};
        alert->UpdateButtonText(isOnOffer ? GetPriceText(price) : "好");
        alert->OnClick = nullptr;
        if (isOnOffer)
            alert->OnClick = [&app = alert->app, price, receipt = now->idReceipt] {
                if (CheckCanPay(app, price)) ShowGacha(app, GachaType::PROMO, receipt);
            };
    });
}

void StoreCell::HandleStarChestClick() {
    const auto open = [this] { ShowGacha(app, GachaType::STARCHEST, index); };
    if (IsOpenedToday(app.Get<Data>().account.Get().dream, starChests[index]))
        return ToastPlayer(app, "已经买过了……");
    if (price.amount == 0) return open();
    AskToBuy(app, "确定购买星尘宝箱吗？", price, open);
}

Task<> StoreCell::BuyStar() {
    const LoadingOverlay overlay(app);
    const Response<StructUserRaw> response =
        co_await app.Get<Account>().Execute<BuyStarRequest>(index);
    ToastPlayer(app, response ? "获得了 <sprite name=\"star\">" + std::to_string(StoreGain(index)) +
                                    " 星尘！"
                              : "购买失败，网络连接坏了……");
}
