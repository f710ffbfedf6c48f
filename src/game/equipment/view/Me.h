#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/Data.h"
#include "game/data/StructAvatar.h"
#include "game/equipment/view/MeEquip.h"
#include "game/ui/view/UiKit.h"

class Tables;

// The equipment page of the main scene: the equipped items, and below them the player's other items
// or gems.
class Me : public TableView<std::vector<LookItem>> {
public:
    explicit Me(Object& object);
    void Start() override;
    void LateUpdate() override;

    // For each item type, the ID of an unused item that is better than the equipped one, or 0.
    std::array<std::int32_t, itemSlotCount> betterItemIds{};

private:
    enum Tab { Collection, Gems };
    struct InventoryTabButton {
        Rect& rect;
        Image& background;
        Label& title;
    };

    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(8); }

    InventoryTabButton AddInventoryTab(const char* name, float width, float left, Tab tabType);
    Rect& AddButton(const char* name, float left, TouchHandler action);
    void Refresh();
    void UpdateInventoryTabs();
    std::vector<LookItem> Items() const;  // items or gems of the open tab
    void ToggleSortOrder();

    Data& data;
    const Tables& tables;
    MeEquip& meEquip;
    Rect &titleAndCellsBackground, &title;
    InventoryTabButton collectTab, gemsTab;
    Rect& sort;
    Rect& scheme;  // button to choose another loadout
    Rect& codexButton;
    Label &loadoutName, &emptyTip;
    Tab tab = Collection;
    StructAvatar avatar;
    bool isListOutdated = true;  // the account has changed since the last LateUpdate
};
