/*
 * Lists suits with pictures of their items, to browse them or to take one item as a reward.
 * EquipmentCodex fills the list and listens to `itemClicked`, which the rows emit. When browsing,
 * a click ends in an information alert. For a reward, it continues through the alert's button to
 * Claim, which picks the request by purpose, waits for the answer, tells the player the result and
 * closes the panel.
 */
#include "game/equipment/view/EquipmentCodex.h"

#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/data/Data.h"
#include "game/data/EquipmentRows.h"
#include "game/data/Looks.h"
#include "game/data/StructUser.h"
#include "game/data/Suits.h"
#include "game/data/Tables.h"
#include "game/store/StoreChanges.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/ItemAlert.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PanelDialog.h"
#include "game/ui/view/WeakCallback.h"

namespace {

class CodexSuitList : public TableView<const Suit*> {
public:
    explicit CodexSuitList(Object& object);

    // Rows look this up each time they are filled. EquipmentCodex sets it in its constructor,
    // before it adds the suits.
    bool isItemCodex = true;  // false: the player selects an item as a reward
    Event<const LookItem&> itemClicked;

private:
    Cell& MakeCell(Object& object) override;
    // Must fit the layout in CodexSuitRow: the cells begin at 5 and are 7 high, so they end at 12.
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(12); }
};

class CodexSuitRow : public TableViewCell<const Suit*> {
public:
    explicit CodexSuitRow(Object& object);
    void UpdateContent(const Suit* const& suit) override;

private:
    // A larger suit would lose its last items here and could never count as complete.
    static constexpr int cellCount = 5;  // maximum number of items in a suit

    Label& title;
    // The cells are created once in the constructor. UpdateContent only shows, hides and fills
    // them.
    std::array<Rect*, cellCount> cells;
};

CodexSuitRow::CodexSuitRow(Object& object)
    : TableViewCell(object), title(rect.AddChild("title").Place(25, 4, 3, 1).Add<Label>()) {
    const auto& ui = app.Get<UiKit>();
    title.style = ui.Font(15, UiKit::title, Align::Left, true);
    // Each cell is 7 wide and starts 7.5 after the previous one, so the last one spans 33 to 40.
    for (int i = 0; i < cellCount; ++i)
        cells[i] = &rect.AddChild("Image" + std::to_string(i)).Place(7, 7, 3 + 7.5f * float(i), 5);
}

// Fills the row for one suit. Whatever an earlier suit may have changed is set again, also for
// cells that this suit does not need.
void CodexSuitRow::UpdateContent(const Suit* const& suit) {
    const auto& tables = app.Get<Tables>();
    const auto& me = app.Get<Data>().me;
    // Every CodexSuitRow is made by CodexSuitList::MakeCell, so the table view is known to be a
    // CodexSuitList.
    auto& list = static_cast<CodexSuitList&>(*tableView);
    const std::vector<LookItem> items = suit->Items();
    int ownedCount = 0;
    for (int i = 0; i < cellCount; ++i) {
        const bool hasItem = i < std::ssize(items);
        // Hides the spare cells: a suit of three items uses cells 0 to 2 and leaves 3 and 4
        // invisible.
        cells[i]->SetVisible(hasItem);
        if (!hasItem) continue;
        const LookItem item = FillInQuality(tables, items[i]);
        Image& picture = ShowItemCell(*cells[i], GetImageUri(item), item.quality);
        // When choosing a reward, all items are highlighted, because ownership does not matter
        // there. When browsing, missing player data counts as owning nothing.
        const bool isHighlighted = !list.isItemCodex || (me && ItemHasGot(*me, item));
        picture.color = isHighlighted ? UiKit::white : Color(0, 0, 0, 0.1f);
        ownedCount += isHighlighted;
        // Captures a copy of the item, since `items` and `item` only exist during this call.
        OneClickRx(*cells[i], [&list, item] { list.itemClicked.Emit(item); });
    }
    title.text = suit->title;
    // `ownedCount` only means ownership when browsing. For a reward it counts every item shown, so
    // the color and the counter are limited to the codex.
    const bool isComplete = list.isItemCodex && ownedCount == std::ssize(items);
    title.style.color = isComplete ? UiKit::orange : UiKit::title;
    if (list.isItemCodex)
        title.text += "（" + std::to_string(ownedCount) + "/" + std::to_string(items.size()) + "）";
}

CodexSuitList::CodexSuitList(Object& object) : TableView(object) {
    const auto& ui = app.Get<UiKit>();
    padding = {ui.Dp(2), ui.Dp(3)};
}

CodexSuitList::Cell& CodexSuitList::MakeCell(Object& object) { return object.Add<CodexSuitRow>(); }

class EquipmentCodex : public PanelDialog<CodexSuitList> {
public:
    EquipmentCodex(Object& object, CodexPurpose type, int level, int seasonalBattle);

private:
    void HandleItemClick(const LookItem& piece);
    Task<> Claim(LookItem piece);
    Task<Response<BasicClass>> SendClaimRequest(const LookItem& piece);
    const char* GetErrorText(const std::string& refusal) const;

    const CodexPurpose type;
    const int level;
    const int seasonalBattle;
};

// `type` in the call of the base constructor is the parameter. The member of the same name is not
// initialized yet at that point.
EquipmentCodex::EquipmentCodex(Object& object, CodexPurpose type, int level, int seasonalBattle)
    : PanelDialog(object, type == CodexPurpose::DEX ? 60 : 41),
      type(type),
      level(level),
      seasonalBattle(seasonalBattle) {
    list.isItemCodex = type == CodexPurpose::DEX;
    // Only pointers are stored, so the suits must not be destroyed or moved while the panel is
    // open.
    for (const Suit& suit : LegendSuits()) list.tableData.push_back(&suit);
    if (list.isItemCodex)
        for (const Suit& suit : NormalSuits()) list.tableData.push_back(&suit);
    list.itemClicked.Listen(*this, [this](const LookItem& piece) { HandleItemClick(piece); });
}

// Opens the alert about the item. Only for a reward does it have a button, which serves as the
// confirmation before Claim runs.
void EquipmentCodex::HandleItemClick(const LookItem& piece) {
    if (type == CodexPurpose::DEX) return (void)ShowLookItemInfoAlert(app, piece);
    ShowLookItemInfoAlert(app, piece, "领取", WeakCallback(*this, [this, piece] {
                              app.loop.Run(*this, Claim(piece));
                          }));
}

// Chooses the request by purpose. It only reads `piece` to fill in the request, and the caller
// keeps the item alive while it waits.
Task<Response<BasicClass>> EquipmentCodex::SendClaimRequest(const LookItem& piece) {
    auto& account = app.Get<Account>();
    switch (type) {
        case CodexPurpose::LEVELREWARD:
            return account.Execute<LevelRewardReceiveRequest>(piece.id, int(piece.typeItem), level);
        case CodexPurpose::SEASONALRANKREWARD:
            return account.Execute<SeasonalRankRewardReceiveRequest>(piece.id, int(piece.typeItem),
                                                                     seasonalBattle);
        // This is the CUMULATIVE case, whose request needs neither `level` nor `seasonalBattle`.
        // HandleItemClick returns early for DEX, so that purpose sends no request.
        default:
            return account.Execute<RechargeReceiveRequest>(piece.id, int(piece.typeItem));
    }
}

// Matches the exact codes with which the game server refuses a claim. Any other message, even an
// empty one, gives the last text.
const char* EquipmentCodex::GetErrorText(const std::string& refusal) const {
    // This code is shared by several rewards, and the text must name the purchase that unlocks
    // this one.
    if (refusal == "HasNotUnlockedPaid")
        return type == CodexPurpose::LEVELREWARD ? "开通进阶升级奖励来解锁吧！"
                                                 : "开通通行证来解锁吧！";
    if (refusal == "LevelHasReceived" || refusal == "BattleHasReceived") return "已经领取过了……";
    if (refusal == "NoEnoughCumulativeRecharge") return "累充金额不够……";
    if (refusal == "AlreadyMax") return "已经满级啦！";
    return "领取遇到了一些问题……";
}

// Claims the selected item. The panel closes even if the game server refuses the claim.
Task<> EquipmentCodex::Claim(LookItem piece) {
    // The item was passed by value because the click handler that started this coroutine may be
    // gone when the answer arrives.
    const auto response = co_await WithLoadingOverlay(app, SendClaimRequest(piece));
    // The row only supplies the name for the message. If it is missing, the claim still succeeds
    // and the name is left empty.
    const LookMeta* row = app.Get<Tables>().GetLook(piece.id, LookStoryLevel, piece.typeItem);
    if (!response)
        ToastPlayer(app, GetErrorText(response.message));
    else
        ShowAlert(app, "获得了<color=#FFB362>「" + (row ? row->title : "") + "」</color>！");
    Close();
}

}  // namespace

void ShowEquipmentCodex(App& app, CodexPurpose type, int level, int seasonalBattle) {
    Open<EquipmentCodex>(app, "EquipDex", type, level, seasonalBattle);
}
