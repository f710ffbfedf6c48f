#include "game/battle/treasures/view/GoodsPanels.h"

#include "game/account/MessageDisplay.h"
#include "game/battle/fighters/Fighters.h"
#include "game/battle/fighters/Player.h"
#include "game/battle/fighters/view/FighterLabels.h"
#include "game/battle/treasures/Goods.h"
#include "game/battle/treasures/view/ChestView.h"
#include "game/data/Tables.h"
#include "game/profile/view/Photo.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TextOutline.h"

static Goods* MyGoods(const App& app) {
    Player* me = app.Get<Fighters>().Me();
    return me ? &me->goods : nullptr;
}

static std::vector<std::int32_t> RemainingGoods(const App& app) {
    const Goods* goods = MyGoods(app);
    return goods ? goods->state.left : std::vector<std::int32_t>();
}

static void SetBrowsing(const App& app, bool on) {
    if (Goods* goods = MyGoods(app)) goods->isBrowsing = on;
}

// Hides the card of a treasure that was taken, or shows it again if the server has refused.
static void SetCardAvailable(Rect& card, bool isThere) {
    card.takesTouch = isThere;
    if (!isThere) card.alpha = 0;
    if (isThere && card.onClick) card.alpha = 1;  // only if the card's first animation is over
}

void OpenShop(App& app) {
    if (RemainingGoods(app).empty()) return ToastPlayer(app, "都卖光啦");
    Open<ShopPanel>(app, "ShopPanel");
}

ShopPanel::ShopPanel(Object& object)
    : Component(object),
      panel(object.Add<TreasurePanel>("商人的货", int(RemainingGoods(app).size()))),
      coins(AddOutlinedLabel(panel.title.AddChild("coins").Place(8, 4, 5.5f, 1), "",
                             panel.ui.Font(15, UiKit::white, Align::Left, true))) {
    panel.title.AddChild("coin").Place(4, 4, 1.5f, 1).Add<Image>("hudCoin");
    for (const std::int32_t id : RemainingGoods(app)) AddShopItem(id);
    panel.EnableClosing();
    SetBrowsing(app, true);
}

void ShopPanel::OnDestroy() { SetBrowsing(app, false); }

void ShopPanel::AddShopItem(std::int32_t id) {
    const UiKit& ui = panel.ui;
    Rect& card = panel.Add(GetCardContent(app.Get<Tables>().GetTreasure(id)),
                           [this, id](Rect& tapped) { Buy(id, tapped); });
    const std::string number = std::to_string(MyGoods(app)->GetPrice(id));
    const float width = 1.2f * static_cast<float>(number.size());
    Rect& price = card.AddChild("price").Place(4 + width, 3, 34.5f - width, 0.5f);
    auto& face = price.Add<Image>("", UiKit::yellowDeep);
    face.radius = ui.Dp(1.5f);
    price.AddChild("icon").Place(3, 3, 0, 0).Add<Image>("hudCoin");
    auto& text = price.AddChild("number")
                     .Place(width, 3, 3, 0)
                     .Add<Label>(number, ui.Font(15, UiKit::white, Align::Centre, true));
    items.push_back({id, card, face, text});
}

void ShopPanel::Buy(std::int32_t id, Rect& card) {
    Goods* mine = MyGoods(app);
    if (!mine || mine->Offer().empty()) return;  // the previous purchase is still pending
    if (!mine->CanPay(id)) return ToastPlayer(app, "澄币不够……");
    PlaySFX(app, "confirm");
    FlyToPlayer(app, card, app.Get<Tables>().GetTreasure(id).icon);
    mine->RequestTreasure(id);
}

void ShopPanel::Update() {
    const Player* me = app.Get<Fighters>().Me();
    if (!me || me->goods.state.left.empty()) return panel.Close();
    const std::int32_t spent =
        me->goods.GetPendingRequest() ? me->goods.GetPrice(me->goods.GetPendingRequest()) : 0;
    coins.text = std::to_string(me->attribute.final.coin - spent);
    for (const ShopItem& good : items) {
        const bool isLeft = std::ranges::count(me->goods.state.left, good.id) > 0;
        SetCardAvailable(good.card, isLeft && me->goods.GetPendingRequest() != good.id);
        good.price.color = me->goods.CanPay(good.id) ? UiKit::yellowDeep : UiKit::red;
        AddOutline(good.number, good.price.color);
    }
}

ChestPanel::ChestPanel(Object& object, ChestView& chest)
    : Component(object),
      panel(object.Add<TreasurePanel>("宝箱", int(RemainingGoods(app).size()) + chest.HasPhoto())),
      chest(chest) {
    for (const std::int32_t left : RemainingGoods(app)) AddTreasure(left);
    if (chest.HasPhoto()) AddPhoto();
    panel.EnableClosing(app.Get<FighterLabels>().AreShown());
    SetBrowsing(app, true);
}

void ChestPanel::OnDestroy() {
    SetBrowsing(app, false);
    if (chest) chest->Close();
}

void ChestPanel::AddTreasure(std::int32_t left) {
    id = left;
    const TreasureMeta& meta = app.Get<Tables>().GetTreasure(id);
    treasureCard = &panel.Add(GetCardContent(meta), [this, &meta](Rect& card) {
        Goods* goods = MyGoods(app);
        if (!goods || goods->GetPendingRequest()) return;
        PlaySFX(app, "confirm");
        FlyToPlayer(app, card, meta.icon);
        goods->RequestTreasure(id);
    });
}

void ChestPanel::AddPhoto() {
    panel.Add({"_1", 4, "", "同伴的照片", "太好了！解锁了一张新照片"}, [this](Rect& card) {
        PlaySFX(app, "tap");
        if (chest) chest->TakePhoto();
        SetCardAvailable(card, false);
        ShowPhotoOfCompanion(app);
    });
}

void ChestPanel::Update() {
    const Goods* goods = MyGoods(app);
    if (!goods || !chest || chest->IsEmpty()) return panel.Close();
    if (treasureCard)
        SetCardAvailable(*treasureCard, std::ranges::count(goods->state.left, id) > 0 &&
                                            !goods->GetPendingRequest());
}

ChestPanelSeasonRank::ChestPanelSeasonRank(Object& object, ChestView& chest)
    : Component(object),
      panel(object.Add<TreasurePanel>("选择一组强化", int(chest.Offer().size()))),
      chest(chest) {
    for (const std::int32_t family : chest.Offer()) AddFamily(family);
    panel.EnableClosing();
    SetBrowsing(app, true);
}

void ChestPanelSeasonRank::OnDestroy() {
    SetBrowsing(app, false);
    if (chest) chest->Close();
}

void ChestPanelSeasonRank::Update() {
    if (!MyGoods(app) || !chest) panel.Close();
}

// Adds a card for a family of treasures. A tap on one treasure explains it; a tap anywhere else
// chooses the whole family.
void ChestPanelSeasonRank::AddFamily(std::int32_t family) {
    const auto fill = [this, family](Rect& card) {
        panel.ui.Card(card);
        const TreasureMeta& first = *app.Get<Tables>().GetTreasureByTag(family, 1);
        auto& title =
            card.AddChild("title")
                .Place(12, 3, 1.5f, 0.5f)
                .Add<Label>(first.title, panel.ui.Font(15, UiKit::title, Align::Left, true));
        const float left = 2.5f + title.Preferred().x / panel.ui.unit;
        card.AddChild("content")
            .Place(37.5f - left, 3, left, 0.5f)
            .Add<Label>(first.content, panel.ui.Font(13, UiKit::faded))
            .shrinks = true;
        for (int tier = 1; tier <= 4; ++tier) {
            const TreasureMeta& treasure = *app.Get<Tables>().GetTreasureByTag(family, tier);
            Rect& cell = card.AddChild("Image" + std::to_string(tier))
                             .Place(5.8f, 5.8f, 7.5f * float(tier) - 6, 3.6f);
            ShowItemCell(cell, treasure.icon, tier);
            OnTap(cell, [this, &treasure] { ExplainTreasure(app, treasure); });
        }
        card.AddChild("more").Place(3.6f, 3.6f, 33.5f, 4.7f).Add<Image>("check");
    };
    panel.Add(fill, [this, family](Rect& card) { Choose(family, card); });
}

void ChestPanelSeasonRank::Choose(std::int32_t family, const Rect& card) {
    if (!chest) return;
    PlaySFX(app, "confirm");
    FlyToPlayer(app, *card.object.Child("Image1")->Find<Rect>(),
                app.Get<Tables>().GetTreasureByTag(family, 1)->icon);
    chest->Choose(family);
    panel.Close();
}
