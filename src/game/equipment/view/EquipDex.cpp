/*
 * Shows suits as rows of pictures, either as a collection or as a choice of reward. A tap on a
 * picture travels from the row through the list's `chosen` event to the panel, which opens an
 * alert about the piece. For a reward, the alert's button starts Claim, which sends the request
 * that belongs to the panel's type, reports the result and closes the panel. `isDex` on the list
 * decides whether the rows show what the player owns.
 */
#include "game/equipment/view/EquipDex.h"

#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/data/Looks.h"
#include "game/data/Suits.h"
#include "game/store/StoreChanges.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/ItemAlert.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PanelDialog.h"
#include "game/ui/view/WeakCallback.h"

namespace {

class EquipDexList : public TableView<const Suit*> {
public:
    explicit EquipDexList(Object& object);

    // UpdateContent reads this from the list, so it must be set before the rows are filled.
    bool isDex = true;  // false: the player selects an item as a reward
    Event<const LookItem&> chosen;

private:
    Cell& MakeCell(Object& object) override;
    // The pictures start at 5 and are 7 high, which adds up to the row height of 12.
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(12); }
};

class EquipDexRow : public TableViewCell<const Suit*> {
public:
    explicit EquipDexRow(Object& object);
    void UpdateContent(const Suit* const& suit) override;

private:
    // Pieces after the fifth would have no picture and would not be counted as owned, so this must
    // cover the largest suit.
    static constexpr int cellCount = 5;

    Label& title;
    std::array<Rect*, cellCount> cells;
};

EquipDexRow::EquipDexRow(Object& object)
    : TableViewCell(object), title(rect.AddChild("title").Place(25, 4, 3, 1).Add<Label>()) {
    const auto& ui = app.Get<UiKit>();
    title.style = ui.Font(15, UiKit::title, Align::Left, true);
    // The pictures start at 3, 10.5, 18, 25.5 and 33. With a width of 7, this leaves gaps of 0.5.
    for (int i = 0; i < cellCount; ++i)
        cells[i] = &rect.AddChild("Image" + std::to_string(i)).Place(7, 7, 3 + 7.5f * float(i), 5);
}

// Sets all that depends on the suit, including the cells to hide and the title color, so that
// nothing remains from a suit shown in this row before.
void EquipDexRow::UpdateContent(const Suit* const& suit) {
    const auto& tables = app.Get<Tables>();
    const auto& me = app.Get<Data>().me;
    // The cast holds because rows are only created by EquipDexList::MakeCell.
    auto& list = static_cast<EquipDexList&>(*attachedTvc);
    const std::vector<LookItem> pieces = suit->Items();
    int owned = 0;
    for (int i = 0; i < cellCount; ++i) {
        const bool hasPiece = i < std::ssize(pieces);
        cells[i]->Show(hasPiece);
        if (!hasPiece) continue;
        const LookItem piece = WithQuality(tables, pieces[i]);
        Image& picture = ShowItemCell(*cells[i], GetImageUri(piece), piece.quality);
        // As a reward, each piece is lit whether the player has it or not. In the collection, no
        // piece is lit while there is no player data.
        const bool isLit = !list.isDex || (me && ItemHasGot(*me, piece));
        picture.color = isLit ? UiKit::white : Color(0, 0, 0, 0.1f);
        owned += isLit;
        // The handler copies `piece`, because the local variable is gone when the player taps.
        OneClickRx(*cells[i], [&list, piece] { list.chosen.Emit(piece); });
    }
    title.text = suit->title;
    // With 3 of 5 pieces the title ends in （3/5） and keeps its normal color. With 5 of 5 it turns
    // orange.
    const bool isWhole = list.isDex && owned == std::ssize(pieces);
    title.style.color = isWhole ? UiKit::orange : UiKit::title;
    if (list.isDex)
        title.text += "（" + std::to_string(owned) + "/" + std::to_string(pieces.size()) + "）";
}

EquipDexList::EquipDexList(Object& object) : TableView(object) {
    const auto& ui = app.Get<UiKit>();
    padding = {ui.Dp(2), ui.Dp(3)};
}

EquipDexList::Cell& EquipDexList::MakeCell(Object& object) { return object.Add<EquipDexRow>(); }

// --- the panel

class EquipDex : public PanelDialog<EquipDexList> {
public:
    EquipDex(Object& object, TypeEquipDex type, int level, int seasonalBattle);

private:
    void Choose(const LookItem& piece);
    Task<> Claim(LookItem piece);
    Task<Response<BasicClass>> Ask(const LookItem& piece);
    const char* GetErrorText(const std::string& refusal) const;

    const TypeEquipDex type;
    const int level, seasonalBattle;
};

// The base class is constructed before the member `type`, so the height is chosen from the
// parameter of the same name.
EquipDex::EquipDex(Object& object, TypeEquipDex type, int level, int seasonalBattle)
    : PanelDialog(object, type == TypeEquipDex::DEX ? 60 : 41),
      type(type),
      level(level),
      seasonalBattle(seasonalBattle) {
    list.isDex = type == TypeEquipDex::DEX;
    // The list stores pointers, so the suits must live at least as long as the panel. Legendary
    // suits come first, and a reward offers no others.
    for (const Suit& suit : LegendSuits()) list.tableData.push_back(&suit);
    if (list.isDex)
        for (const Suit& suit : NormalSuits()) list.tableData.push_back(&suit);
    list.chosen.Listen(*this, [this](const LookItem& piece) { Choose(piece); });
}

// The collection only shows information. For a reward, the alert gets a button, and nothing is
// claimed until the player taps it.
void EquipDex::Choose(const LookItem& piece) {
    if (type == TypeEquipDex::DEX) return (void)ShowLookItemInfoAlert(app, piece);
    ShowLookItemInfoAlert(app, piece, "领取", WeakCallback(*this, [this, piece] {
                              app.loop.Run(*this, Claim(piece));
                          }));
}

// Each reward has its own request: `level` goes only into the level reward, and `seasonalBattle`
// only into the seasonal one.
Task<Response<BasicClass>> EquipDex::Ask(const LookItem& piece) {
    auto& account = app.Get<Account>();
    switch (type) {
        case TypeEquipDex::LEVELREWARD:
            return account.Execute<LevelRewardReceiveRequest>(piece.id, int(piece.typeItem), level);
        case TypeEquipDex::SEASONALRANKREWARD:
            return account.Execute<SeasonalRankRewardReceiveRequest>(piece.id, int(piece.typeItem),
                                                                     seasonalBattle);
        // Reached for CUMULATIVE. DEX does not get here, because Choose returns before a claim can
        // start.
        default:
            return account.Execute<RechargeReceiveRequest>(piece.id, int(piece.typeItem));
    }
}

// Translates the refusal codes of the game server into texts for the player. An unknown code gets
// the general text at the end.
const char* EquipDex::GetErrorText(const std::string& refusal) const {
    // The same code occurs for different tracks, so the type decides which purchase the text
    // recommends.
    if (refusal == "HasNotUnlockedPaid")
        return type == TypeEquipDex::LEVELREWARD ? "开通进阶升级奖励来解锁吧！"
                                                 : "开通通行证来解锁吧！";
    if (refusal == "LevelHasReceived" || refusal == "BattleHasReceived") return "已经领取过了……";
    if (refusal == "NoEnoughCumulativeRecharge") return "累充金额不够……";
    if (refusal == "AlreadyMax") return "已经满级啦！";
    return "领取遇到了一些问题……";
}

// Claims the selected item. The panel closes even if the game server refuses the claim.
Task<> EquipDex::Claim(LookItem piece) {
    // `piece` is a parameter by value, so it lives in the coroutine and is still valid after this
    // wait.
    const auto claimed = co_await WithLoadingOverlay(app, Ask(piece));
    // Only needed for the title in the success message. Without a row, the message has an empty
    // name.
    const LookMeta* row = app.Get<Tables>().GetLook(piece.id, LookStoryLevel, piece.typeItem);
    if (!claimed)
        ToastPlayer(app, GetErrorText(claimed.message));
    else
        ShowAlert(app, "获得了<color=#FFB362>「" + (row ? row->title : "") + "」</color>！");
    Close();
}

}  // namespace

void ShowEquipDex(App& app, TypeEquipDex type, int level, int seasonalBattle) {
    Open<EquipDex>(app, "EquipDex", type, level, seasonalBattle);
}
