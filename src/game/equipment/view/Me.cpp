#include "game/equipment/view/Me.h"

#include "engine/core/Storage.h"
#include "game/account/Account.h"
#include "game/data/GPlayerPrefs.h"
#include "game/data/Loadouts.h"
#include "game/data/MyAccount.h"
#include "game/data/StructUser.h"
#include "game/data/Tables.h"
#include "game/equipment/Inventory.h"
#include "game/equipment/ItemComparison.h"
#include "game/equipment/view/ChooseLoadout.h"
#include "game/equipment/view/EquipmentCodex.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/TextOutline.h"

static constexpr int itemsPerRow = 5, totalItemCount = 84;

namespace {

class InventoryRow : public TableViewCell<std::vector<LookItem>> {
public:
    explicit InventoryRow(Object& object) : TableViewCell(object) {
        for (int i = 0; i < itemsPerRow; ++i)
            cells[i] = &rect.AddChild("MeItemCell" + std::to_string(i))
                            .Place(7, 7, 4 + 8 * float(i), 0)
                            .Add<MeCell>();
    }

    void UpdateContent(const std::vector<LookItem>& row) override {
        const auto& betterItemIds = static_cast<Me&>(*tableView).betterItemIds;
        for (int i = 0; i < itemsPerRow; ++i) {
            const bool hasItem = i < std::ssize(row);
            GetOrAddRect(cells[i]->object).SetVisible(hasItem);
            if (!hasItem) continue;
            cells[i]->Show(row[i]);
            cells[i]->ShowBetterItemMark(!row[i].IsGem() &&
                                         betterItemIds[int(row[i].typeItem)] == row[i].id);
        }
    }

private:
    std::array<MeCell*, itemsPerRow> cells;
};

}  // namespace

// The list fills the whole width of the page and is wider than its cards. Otherwise it would cut
// off their shadows.
Me::Me(Object& object)
    : TableView(object),
      data(app.Get<Data>()),
      tables(app.Get<Tables>()),
      meEquip(rectScroll.content.AddChild("meEquip").Place(43, 35, 2, 1).Add<MeEquip>()),
      titleAndCellsBackground(rectScroll.content.AddChild("titleAndCellsBackground")),
      title(rectScroll.content.AddChild("title").Place(39, 4, 4, 39)),
      collectTab(AddInventoryTab("collectTab", 12, 0, Collection)),
      gemsTab(AddInventoryTab("gemsTab", 7, 13, Gems)),
      sort(AddButton("sort", 31, [this] { ToggleSortOrder(); })),
      scheme(AddButton("scheme", 35, [this] { ChooseLoadout(app, ItemSchemeType::Equip); })),
      codexButton(AddButton("homeDex", 27, [this] { ShowEquipmentCodex(app); })),
      loadoutName(scheme.AddChild("name").Place(2, 2, 2.4f, 2.4f).Add<Label>()),
      emptyTip(rectScroll.content.AddChild("emptyTip").Place(43, 6, 2, 47).Add<Label>()) {
    const auto& ui = app.Get<UiKit>();
    padding = {ui.Dp(45), ui.Dp(3)};
    ui.Card(titleAndCellsBackground);
    codexButton.Place(3.4f, 3.4f, 27.2f, 0.3f);
    loadoutName.style = ui.Font(10, UiKit::title, Align::Centre, true);
    emptyTip.style = ui.Font(15, UiKit::no, Align::Centre);
    ContentHeightChanged = [this, &ui](float rows) {
        titleAndCellsBackground.setTransform(ui.Dp(43), std::max(ui.Dp(23), ui.Dp(9) + rows),
                                             ui.Dp(2), ui.Dp(37));
    };
}

Me::Cell& Me::MakeCell(Object& object) { return object.Add<InventoryRow>(); }

Me::InventoryTabButton Me::AddInventoryTab(const char* name, float width, float left, Tab tabType) {
    Rect& rect = title.AddChild(name).Place(width, 4, left, 0);
    auto& background = rect.Add<Image>("btnSmall");
    background.ninePatchCornerSize = rect.size.y / 2;
    auto& text = rect.Add<Label>("", app.Get<UiKit>().Font(15, {}, Align::Centre, true));
    text.shrinksToFit = true;
    rect.onClick = [this, tabType] {
        if (tab == tabType) return;
        PlaySFX(app, "tap");
        tab = tabType;
        Refresh();
    };
    return {rect, background, text};
}

Rect& Me::AddButton(const char* name, float left, TouchHandler action) {
    Rect& button = title.AddChild(name).Place(4, 4, left, 0);
    button.Add<Image>(name);
    OneClickRx(button, std::move(action));
    return button;
}

void Me::Start() {
    data.account.Watch(*this, [this](const StructMe&) { isListOutdated = true; });
}

void Me::LateUpdate() {
    if (!data.me) return;
    const bool hasNewAvatar = avatar != data.me->avatar;
    if (!std::exchange(isListOutdated, false) && !hasNewAvatar) return;
    avatar = data.me->avatar;
    meEquip.Show(data.me);
    betterItemIds = FindBetterItems(tables, *data.me);
    Refresh();
}

void Me::Refresh() {
    UpdateInventoryTabs();
    loadoutName.text = GetItemSchemeName(data.account.Get().itemScheme.scheme);
    const std::vector<LookItem> items = Items();
    emptyTip.rect.SetVisible(items.empty());
    emptyTip.text = tab == Gems ? "匹配来获得宝石奖励！" : "匹配来获得装备奖励！";
    tableData.clear();
    for (std::size_t i = 0; i < items.size(); i += itemsPerRow)
        tableData.emplace_back(items.begin() + i,
                               items.begin() + std::min(i + itemsPerRow, items.size()));
    UpdateContents();
}

void Me::UpdateInventoryTabs() {
    const auto& equipped = data.me->equipLook;
    const auto ownedCount = std::ssize(data.me->itemLook.Get()) +
                            std::count_if(equipped.begin(), equipped.end(),
                                          [](const auto& item) { return item.has_value(); });
    collectTab.title.text =
        "装备 " + std::to_string(ownedCount) + "/" + std::to_string(totalItemCount);
    gemsTab.title.text = "宝石";
    for (const auto& [button, opens] : {std::pair(&collectTab, Collection), {&gemsTab, Gems}}) {
        const bool isOpen = tab == opens;
        button->background.color = isOpen ? UiKit::no : Color(0);
        button->title.style.color = isOpen ? UiKit::white : UiKit::no;
        AddOutline(button->title, button->background.color);
    }
    sort.SetVisible(tab == Collection);
}

std::vector<LookItem> Me::Items() const {
    if (tab == Gems)
        return GetUnusedGems(tables, data.account.Get().gems, data.account.Get().itemScheme.scheme,
                             1);
    const GPlayerPrefs prefs(app.Get<Storage>(), data);
    const bool byPosition = prefs.sortsItemsByType.Get();
    return SortItems(tables, data.me->itemLook.Get(),
                     byPosition ? ItemOrder::ByPosition : ItemOrder::BySuit);
}

void Me::ToggleSortOrder() {
    const GPlayerPrefs prefs(app.Get<Storage>(), data);
    const bool byPosition = !prefs.sortsItemsByType.Get();
    prefs.sortsItemsByType.Set(byPosition);
    PlaySFX(app, "tap");
    Refresh();
    ToastPlayer(app, byPosition ? "已按位置排序" : "已按套装排序");
}
