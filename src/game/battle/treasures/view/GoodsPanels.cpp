#include "game/battle/treasures/view/GoodsPanels.h"

#include "game/account/MessageDisplay.h"
#include "game/battle/fighters/Attribute.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Goods.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/view/FighterLabels.h"
#include "game/battle/treasures/view/ChestView.h"
#include "game/data/Tables.h"
#include "game/profile/view/Photo.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TextOutline.h"

static Goods* GetMyGoods(const App& app) {
    Player* me = app.Get<Fighters>().Me();
    return me ? &me->goods : nullptr;
}

static std::vector<std::int32_t> RemainingGoods(const App& app) {
    const Goods* goods = GetMyGoods(app);
    return goods ? goods->state.left : std::vector<std::int32_t>();
}

static void SetBrowsingShop(const App& app, bool isBrowsingShop) {
    if (Goods* goods = GetMyGoods(app)) goods->isBrowsingShop = isBrowsingShop;
}

// Hides a card whose contents were taken, or shows it again if the server has refused.
static void SetCardAvailable(Rect& card, bool isAvailable) {
    card.acceptsTouches = isAvailable;
    if (!isAvailable) card.alpha = 0;
    // The card gets its onClick when the animation with which it appears is over. Until then, the
    // animation sets the alpha.
    if (isAvailable && card.onClick) card.alpha = 1;
}

void OpenShop(App& app) {
    if (RemainingGoods(app).empty()) return ToastPlayer(app, "都卖光啦");
    Open<ShopPanel>(app, "ShopPanel");
}

ShopPanel::ShopPanel(Object& object)
    : Component(object),
      panel(object.Add<TreasurePanel>("商人的货", int(RemainingGoods(app).size()))),
      coinLabel(AddOutlinedLabel(panel.titleArea.AddChild("coins").Place(8, 4, 5.5f, 1), "",
                                 panel.ui.Font(15, UiKit::white, Align::Left, true))) {
    panel.titleArea.AddChild("coin").Place(4, 4, 1.5f, 1).Add<Image>("hudCoin");
    for (const std::int32_t id : RemainingGoods(app)) AddShopItem(id);
    panel.EnableClosing();
    SetBrowsingShop(app, true);
}

void ShopPanel::OnDestroy() { SetBrowsingShop(app, false); }

void ShopPanel::AddShopItem(std::int32_t id) {
    const UiKit& ui = panel.ui;
    Rect& card = panel.AddTreasureCard(GetCardContent(app.Get<Tables>().GetTreasure(id)),
                                       [this, id](Rect& tapped) { Buy(id, tapped); });
    const std::string priceText = std::to_string(GetMyGoods(app)->GetPrice(id));
    const float width = 1.2f * static_cast<float>(priceText.size());
    Rect& price = card.AddChild("price").Place(4 + width, 3, 34.5f - width, 0.5f);
    auto& background = price.Add<Image>("", UiKit::yellowDeep);
    background.cornerRadius = ui.Dp(1.5f);
    price.AddChild("icon").Place(3, 3, 0, 0).Add<Image>("hudCoin");
    auto& text = price.AddChild("number")
                     .Place(width, 3, 3, 0)
                     .Add<Label>(priceText, ui.Font(15, UiKit::white, Align::Centre, true));
    items.push_back({id, card, background, text});
}

void ShopPanel::Buy(std::int32_t id, Rect& card) {
    Goods* goods = GetMyGoods(app);
    if (!goods || goods->GetOfferedTreasures().empty())
        return;  // the previous purchase is still pending
    if (!goods->CanAfford(id)) return ToastPlayer(app, "澄币不够……");
    PlaySFX(app, "confirm");
    AnimatePictureFlyingToPlayer(app, card, app.Get<Tables>().GetTreasure(id).icon);
    goods->RequestTreasure(id);
}

void ShopPanel::Update() {
    const Player* me = app.Get<Fighters>().Me();
    if (!me || me->goods.state.left.empty()) return panel.Close();
    const std::int32_t pendingPrice =
        me->goods.GetPendingTreasureId() ? me->goods.GetPrice(me->goods.GetPendingTreasureId()) : 0;
    coinLabel.text = std::to_string(me->attribute.final.coin - pendingPrice);
    for (const ShopItem& item : items) {
        const bool isAvailable = std::ranges::count(me->goods.state.left, item.id) > 0;
        SetCardAvailable(item.card, isAvailable && me->goods.GetPendingTreasureId() != item.id);
        item.priceBackground.color = me->goods.CanAfford(item.id) ? UiKit::yellowDeep : UiKit::red;
        AddOutline(item.priceLabel, item.priceBackground.color);
    }
}

ChestPanel::ChestPanel(Object& object, ChestView& chest)
    : Component(object),
      panel(object.Add<TreasurePanel>("宝箱",
                                      int(RemainingGoods(app).size()) + chest.IsPhotoInChest())),
      chest(chest) {
    for (const std::int32_t remainingId : RemainingGoods(app)) AddTreasure(remainingId);
    if (chest.IsPhotoInChest()) AddPhotoCard();
    panel.EnableClosing(app.Get<FighterLabels>().AreLabelsShown());
    SetBrowsingShop(app, true);
}

void ChestPanel::OnDestroy() {
    SetBrowsingShop(app, false);
    if (chest) chest->Close();
}

void ChestPanel::AddTreasure(std::int32_t newId) {
    treasureId = newId;
    const TreasureMeta& treasure = app.Get<Tables>().GetTreasure(treasureId);
    treasureCard = &panel.AddTreasureCard(GetCardContent(treasure), [this, &treasure](Rect& card) {
        Goods* goods = GetMyGoods(app);
        if (!goods || goods->GetPendingTreasureId()) return;
        PlaySFX(app, "confirm");
        AnimatePictureFlyingToPlayer(app, card, treasure.icon);
        goods->RequestTreasure(treasureId);
    });
}

void ChestPanel::AddPhotoCard() {
    panel.AddTreasureCard({"_1", 4, "", "同伴的照片", "太好了！解锁了一张新照片"},
                          [this](Rect& card) {
                              PlaySFX(app, "tap");
                              if (chest) chest->MarkPhotoAsCollected();
                              SetCardAvailable(card, false);
                              ShowPhotoOfCompanion(app);
                          });
}

void ChestPanel::Update() {
    const Goods* goods = GetMyGoods(app);
    if (!goods || !chest || chest->IsEmpty()) return panel.Close();
    if (treasureCard)
        SetCardAvailable(*treasureCard, std::ranges::count(goods->state.left, treasureId) > 0 &&
                                            !goods->GetPendingTreasureId());
}

ChestPanelSeasonRank::ChestPanelSeasonRank(Object& object, ChestView& chest)
    : Component(object),
      panel(object.Add<TreasurePanel>("选择一组强化", int(chest.GetOfferedFamilies().size()))),
      chest(chest) {
    for (const std::int32_t familyId : chest.GetOfferedFamilies()) AddTreasureFamily(familyId);
    panel.EnableClosing();
    SetBrowsingShop(app, true);
}

void ChestPanelSeasonRank::OnDestroy() {
    SetBrowsingShop(app, false);
    if (chest) chest->Close();
}

void ChestPanelSeasonRank::Update() {
    if (!GetMyGoods(app) || !chest) panel.Close();
}

// Adds a card for a family of treasures. A tap on one treasure explains it; a tap elsewhere on the
// card chooses the whole family.
void ChestPanelSeasonRank::AddTreasureFamily(std::int32_t familyId) {
    const auto fill = [this, familyId](Rect& card) {
        panel.ui.Card(card);
        const TreasureMeta& first = *app.Get<Tables>().GetTreasureByTag(familyId, 1);
        auto& title =
            card.AddChild("title")
                .Place(12, 3, 1.5f, 0.5f)
                .Add<Label>(first.title, panel.ui.Font(15, UiKit::title, Align::Left, true));
        const float left = 2.5f + title.GetTextSize().x / panel.ui.unit;
        card.AddChild("content")
            .Place(37.5f - left, 3, left, 0.5f)
            .Add<Label>(first.content, panel.ui.Font(13, UiKit::faded))
            .shrinksToFit = true;
        for (int tier = 1; tier <= 4; ++tier) {
            const TreasureMeta* found = app.Get<Tables>().GetTreasureByTag(familyId, tier);
            if (!found) break;  // the table of treasures allows families with fewer tiers
            const TreasureMeta& treasure = *found;
            Rect& cell = card.AddChild("Image" + std::to_string(tier))
                             .Place(5.8f, 5.8f, 7.5f * float(tier) - 6, 3.6f);
            ShowItemCell(cell, treasure.icon, tier);
            OnTap(cell, [this, &treasure] { ShowTreasureDescription(app, treasure); });
        }
        card.AddChild("more").Place(3.6f, 3.6f, 33.5f, 4.7f).Add<Image>("check");
    };
    panel.AddTreasureCard(fill,
                          [this, familyId](Rect& card) { ChooseTreasureFamily(familyId, card); });
}

void ChestPanelSeasonRank::ChooseTreasureFamily(std::int32_t familyId, const Rect& card) {
    if (!chest) return;
    PlaySFX(app, "confirm");
    AnimatePictureFlyingToPlayer(app, *card.object.Child("Image1")->Find<Rect>(),
                                 app.Get<Tables>().GetTreasureByTag(familyId, 1)->icon);
    chest->ChooseTreasureFamily(familyId);
    panel.Close();
}
