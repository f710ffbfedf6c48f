#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/data/Data.h"
#include "game/equipment/view/MeEquip.h"
#include "game/ui/view/UiKit.h"

// The equipment page of the main scene: what the player wears, and below it all other pieces or the
// gems, five in a row. It follows every change of them.
class Me : public TableView<std::vector<LookItem>> {
public:
    explicit Me(Object& object);
    void Start() override;
    void LateUpdate() override;

    std::array<std::int32_t, slots> upgrades{};  // the pieces to wear next, by item type

private:
    enum Tab { Collection, Gems };
    struct TabButton {
        Rect& rect;
        Image& background;
        Label& title;
    };

    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(8); }

    TabButton AddTab(const char* name, float width, float left, Tab opens);
    Rect& AddButton(const char* name, float left, TouchHandler action);
    void Refresh();
    void ShowTabs();
    std::vector<LookItem> Items() const;
    void Sort();

    Data& data;
    const Tables& tables;
    MeEquip& meEquip;
    Rect &titleAndCellsBackground, &title;
    TabButton collectTab, gemsTab;
    Rect &sort, &scheme, &codex;
    Label &schemeName, &emptyTip;
    Tab tab = Collection;
    StructAvatar avatar;  // as it is shown
    bool isStale = true;  // several changes of a frame are shown at once
};
