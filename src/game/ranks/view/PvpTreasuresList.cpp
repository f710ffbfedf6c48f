/*
 * Draws one row per treasure family, with a tile for each tier, and lets players pick tiers
 * through a tile's checkbox or through the alert that a tap on the tile opens. Both ways of
 * selecting end in TrySelectTreasure, so the limit is checked in one place. The selection itself
 * lives in the PvpTreasures object that the caller passes by reference. Tiles watch that selection
 * and repaint themselves, so code that changes it need not touch a tile.
 */
#include "game/ranks/view/PvpTreasuresList.h"

#include "game/account/MessageDisplay.h"
#include "game/data/Tables.h"
#include "game/data/Terms.h"
#include "game/ui/view/Alert.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"

// Checks the limit at the moment of the tap, because the alert offers its select button without
// looking at the limit.
static void TrySelectTreasure(App& app, PvpTreasures& treasures, const TreasureMeta& treasure) {
    if (treasures.HasMaxTreasures()) return ToastPlayer(app, "最多只能携带 7 个强化");
    treasures.Select(treasure);
}

Alert& ShowTreasure(App& app, const TreasureMeta& treasure) {
    auto& alert = ShowAlert(app, GetDescription(treasure), treasure.title);
    alert.stringImage = treasure.icon;
    alert.quality = treasure.tag2;
    alert.arg = 2;
    return alert;
}

void ShowTreasureDetail(App& app, PvpTreasures& treasures, const TreasureMeta& treasure) {
    Alert& alert = ShowTreasure(app, treasure);
    // The alert may still be open when the treasures are gone, so its callbacks hold a weak
    // reference and then do nothing. They copy `treasure` for the same reason.
    const WeakRef<PvpTreasures> weakTreasures = treasures;
    // This case comes first so that a selected tier can be removed whatever the state of the tier
    // below it.
    if (treasures.IsSelected(treasure)) {
        alert.stringButton = "取消携带";
        alert.OnClick = [weakTreasures, treasure] {
            if (weakTreasures) weakTreasures->Unselect(treasure);
        };
    } else if (treasures.IsNextLowerTierSelected(treasure)) {
        alert.stringButton = "携带";
        alert.OnClick = [&app, weakTreasures, treasure] {
            if (weakTreasures) TrySelectTreasure(app, *weakTreasures, treasure);
        };
    } else {
        alert.stringButton = "好";
        // Appends the hint, so text that is already in the alert stays. No OnClick is set in this
        // case, so the button leaves the selection alone.
        alert.stringContent += "\n<color=#FF9494>需要先携带上一级强化。</color>";
    }
}

namespace {

class PvpTreasureRow : public TableViewCell<std::vector<TreasureMeta>> {
public:
    explicit PvpTreasureRow(Object& object)
        : TableViewCell(object), title(rect.AddChild("title").Place(37, 4, 3, 0).Add<Label>()) {
        title.style = app.Get<UiKit>().Font(15, UiKit::title);
        title.style.bold = true;
    }

    void UpdateContent(const std::vector<TreasureMeta>& family) override {
        title.text = family.empty() ? "" : family[0].title;
        // A cell can be filled again with another family. Removing the old container takes its
        // tiles along; the test skips the first call, when there is none.
        if (treasureTiles) treasureTiles->object.Destroy();
        treasureTiles = rect.AddChild("tiles").Place(40, 8.75f, 3, 4);
        // Tiles are 8.75 units wide and start 9.75 apart, so a fourth one would span 29.25 to 38
        // of the 40 units.
        for (int i = 0; i < int(family.size()); ++i) AddTreasureTile(family[i], 9.75f * float(i));
    }

private:
    void AddTreasureTile(const TreasureMeta& treasure, float left) {
        // The cast holds because only PvpTreasuresList::MakeCell creates these rows.
        PvpTreasures& treasures = static_cast<PvpTreasuresList&>(*tableView).treasures;
        Rect& tile = treasureTiles->AddChild("Cell").Place(8.75f, 8.75f, left, 0);
        ShowItemCell(tile, treasure.icon, treasure.tag2);
        Image& icon = *tile.object.Child("image")->Find<Image>();
        const auto& ui = app.Get<UiKit>();
        auto& box = tile.AddChild("checkbox")
                        .setTransform(ui.Dp(3), ui.Dp(3), 0, true, 0, true)
                        .Add<Image>("checkboxNormal");
        treasures.selected.Watch(tile, [&, treasure](const auto&) {
            const bool isSelected = treasures.IsSelected(treasure);
            // At the limit, unselected tiers fade and lose their checkbox, but selected ones stay
            // enabled so that players can make room.
            const bool isEnabled = isSelected || (!treasures.HasMaxTreasures() &&
                                                  treasures.IsNextLowerTierSelected(treasure));
            box.rect.SetVisible(isEnabled);
            box.picture = isSelected ? "checkboxSelected" : "checkboxNormal";
            icon.color = isEnabled ? UiKit::white : Color(0, 0, 0, 0.1f);
        });
        OneClickRx(box.rect, [this, &treasures, treasure] {
            if (treasures.IsSelected(treasure)) return treasures.Unselect(treasure);
            TrySelectTreasure(app, treasures, treasure);
        });
        OneClickRx(tile,
                   [this, &treasures, treasure] { ShowTreasureDetail(app, treasures, treasure); });
    }

    Label& title;
    WeakRef<Rect> treasureTiles{};
};

}  // namespace

PvpTreasuresList::PvpTreasuresList(Object& object, PvpTreasures& treasures)
    : TableView(object), treasures(treasures) {
    const auto& ui = app.Get<UiKit>();
    padding = glm::vec2(ui.Dp(3));
    tableData = app.Get<Tables>().GetCanEnhanceTreasures();
}

PvpTreasuresList::Cell& PvpTreasuresList::MakeCell(Object& object) {
    return object.Add<PvpTreasureRow>();
}
