#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/account/requests/StoreRequests.h"
#include "game/achievements/Achievements.h"
#include "game/data/Data.h"
#include "game/data/EquipmentRows.h"
#include "game/data/MyAccount.h"
#include "game/data/StoreDex.h"
#include "game/data/Tables.h"
#include "game/home/view/OpenHomeScreens.h"
#include "game/store/Chests.h"
#include "game/store/PayService.h"
#include "game/store/StoreChanges.h"
#include "game/store/view/Buying.h"
#include "game/store/view/ChestAlert.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/PanelDialog.h"
#include "game/ui/view/Reward.h"
#include "game/ui/view/TagValue.h"

static constexpr const char* panelName = "Promotions";

static void HidePromotions(App& app) {
    const Rect* canvas = app.Get<UiKit>().GetCanvas();
    if (Object* panel = canvas ? canvas->object.Child(panelName) : nullptr) panel->Destroy();
}

static bool HasItemAtMaxLevel(const App& app, const PromotionItem& item) {
    return item.type == PromotionType::PromotionSpecifiedLookItem &&
           HasMaxLevelItem(app.Get<Tables>(), app.Get<Data>().account.Get().item, item.itemId,
                           item.itemType);
}

// Returns the gifts of the festival. The packs that it sells are only included if players can buy
// them.
static std::vector<PromotionItem> GetPromotions(const Data& data) {
    std::vector<PromotionItem> items = data.account.Get().promotionActivity.promotions;
    if (!HasPaymentService(data))
        std::erase_if(items, [](const PromotionItem& item) {
            return item.type == PromotionType::PromotionPayMoonChest ||
                   item.type == PromotionType::PromotionFirstChargeDouble;
        });
    return items;
}

namespace {

class PromotionRow : public TableViewCell<PromotionItem> {
public:
    explicit PromotionRow(Object& object);
    void UpdateContent(const PromotionItem& newItem) override;

    std::function<void(const PromotionItem&)> onPromotionTapped;

private:
    const UiKit& ui;
    Rect& body;
    Image& picture;
    Label &title, &content;
    Rect& button;
    Label& buttonText;
    TagValue& tag;
    PromotionItem item;
};

PromotionRow::PromotionRow(Object& object)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      body(rect.AddChild("body").Place(39, 10, 2, 0)),
      picture(body.AddChild("image").Place(6, 6, 2, 2).Add<Image>()),
      title(body.AddChild("title")
                .Place(17, 3, 9.5f, 2)
                .Add<Label>("", ui.Font(15, UiKit::title, Align::Left, true))),
      content(body.AddChild("content").Place(17, 3, 9.5f, 5).Add<Label>("", ui.Font(13))),
      button(body.AddChild("button").Place(10, 4, 27, 3)),
      buttonText(ui.Button(button, "", ButtonType::Blue, 13)),
      tag(body.AddChild("TagValue").Add<TagValue>()) {
    body.Add<Image>("corner", UiKit::whiteLight);
    picture.cornerRadius = ui.Dp(1);
    OneClickRx(button, [this] {
        if (item.hasPurchased == 0) onPromotionTapped(item);
    });
}

void PromotionRow::UpdateContent(const PromotionItem& newItem) {
    item = newItem;
    const bool isClaimed = item.hasPurchased != 0, isMaxLevel = HasItemAtMaxLevel(app, item);
    picture.picture = item.icon;
    title.text = item.title;
    content.text = item.desc;
    buttonText.text = isClaimed ? "已完成" : isMaxLevel ? "已满级" : item.button;
    const bool canClaim = !isClaimed && !isMaxLevel;
    button.object.Find<UiButton>()->SetTypeButton(canClaim ? ButtonType::Blue : ButtonType::Dark);
    if (item.tagText.empty()) return tag.Hide();
    tag.Show(item.tagText, -1.2f, -1.2f);  // in the left corner, away from the button
}

class PromotionsList : public TableView<PromotionItem> {
public:
    using TableView::TableView;
    void Start() override;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;

    void HandlePromotionTap(const PromotionItem& item);
    Task<> Claim(PromotionItem item);
    void ShowClaimedReward(const PromotionItem& item, const PromotionItemReward& reward);
};

void PromotionsList::Start() {
    app.Get<Data>().account.Watch(*this, &StructMe::promotionActivity,
                                  [this](const PromotionActivity& festival) {
                                      if (!festival.Enabled()) return HidePromotions(app);
                                      tableData = GetPromotions(app.Get<Data>());
                                      UpdateContents();
                                  });
}

PromotionsList::Cell& PromotionsList::MakeCell(Object& object) {
    auto& row = object.Add<PromotionRow>();
    row.onPromotionTapped = [this](const PromotionItem& item) { HandlePromotionTap(item); };
    return row;
}

float PromotionsList::CellHeightAtIndex(int index) const {
    return app.Get<UiKit>().Dp(index + 1 < int(tableData.size()) ? 11 : 10);
}

void PromotionsList::HandlePromotionTap(const PromotionItem& item) {
    switch (item.type) {
        case PromotionType::PromotionPayMoonChest:
            return Buy(app, *GetIapProductByPackId(PackPromotionActivity));
        case PromotionType::PromotionFirstChargeDouble:
            OpenMoonDustOffers(app);
            return;
        case PromotionType::PromotionSpecifiedLookItem:
            // this version of the game does not have the item
            if (!app.Get<Tables>().GetLook(item.itemId, item.itemType))
                return ToastPlayer(app, "更新游戏后就能领取了");
            if (HasItemAtMaxLevel(app, item)) return ToastPlayer(app, "已经满级了……");
            break;
        case PromotionType::PromotionLimitedChallenge:
            return;
        default:
            break;
    }
    app.loop.Run(*this, Claim(item));
}

Task<> PromotionsList::Claim(PromotionItem item) {
    const auto claimed = co_await WithLoadingOverlay(
        app, app.Get<Account>().Execute<PickupPromotionItemRequest>(item.activityId, item.id));
    if (item.type == PromotionType::PromotionTypeAchievement && claimed)
        co_return;  // a banner announces the new achievement, so no other message is needed
    if (!claimed) co_return ToastPlayer(app, "领取失败，网络连接坏了……");
    ShowClaimedReward(item, claimed.data.promotionReward);
}

void PromotionsList::ShowClaimedReward(const PromotionItem& item,
                                       const PromotionItemReward& reward) {
    if (item.type == PromotionType::PromotionSpecifiedLookItem) {
        const LookMeta& itemRow = *app.Get<Tables>().GetLook(item.itemId, item.itemType);
        ShowRewardAlert(app, "获得了<color=#FFB362>「" + itemRow.title + "」</color>！");
        return;
    }
    ShowChestAlert(app, "获得了 " + std::to_string(reward.moonChest) + " 个月尘宝箱！")
        .stringImage = item.icon;
}

}  // namespace

void ShowPromotions(App& app) {
    constexpr float maxHeight = 58;  // in layout units
    const Data& data = app.Get<Data>();
    if (!data.account.Get().promotionActivity.Enabled()) return ToastPlayer(app, "活动结束了……");
    const float height = std::min(maxHeight, 3 + 11 * float(GetPromotions(data).size()));
    auto& panel = Open<PanelDialog<PromotionsList>>(app, panelName, height);
    panel.list.padding = glm::vec2(app.Get<UiKit>().Dp(2));
}
