#include "game/store/view/LegendWishList.h"

#include "engine/screen/canvas/GridLayout.h"
#include "game/data/Data.h"
#include "game/data/Looks.h"
#include "game/data/MyAccount.h"
#include "game/data/StructMe.h"
#include "game/data/Tables.h"
#include "game/ui/view/ItemAlert.h"
#include "game/ui/view/ItemCell.h"
#include "game/ui/view/OneClick.h"

namespace {

constexpr Color selectedColor{1, 0.965f, 0.89f, 1};

class LegendWishRow : public TableViewCell<const Suit*> {
public:
    explicit LegendWishRow(Object& object)
        : TableViewCell(object),
          card(app.Get<UiKit>().Card(rect.AddChild("card").Place(41, 10.4f, 1, 0.2f))),
          suitContent(rect.AddChild("holder").Place(38, 11, 3, 0)),
          title(suitContent.AddChild("title").Place(38, 4, 0, 0).Add<Label>()),
          checkbox(suitContent.AddChild("checkbox")) {
        const auto& ui = app.Get<UiKit>();
        title.style = ui.Font(15, UiKit::title);
        title.style.bold = true;
        checkbox.setTransform(ui.Dp(3), ui.Dp(3), ui.Dp(0.5f), true, ui.Dp(2.5f), true);
        checkbox.Add<Image>("checkboxNormal");
    }

    void UpdateContent(const Suit* const& suit) override {
        auto& list = static_cast<LegendWishList&>(*tableView);
        title.text = suit->title;
        if (itemGrid) itemGrid->object.Destroy();
        itemGrid = suitContent.AddChild("gridLayout").Place(38, 6, 0, 4);
        for (const LookItem& item : suit->Items()) AddItemCell(item);
        const auto& ui = app.Get<UiKit>();
        itemGrid->Add<GridLayout>(7, glm::vec2(ui.Dp(6)), glm::vec2(ui.Dp(1), 0)).ArrangeChildren();

        const int suitId = suit->suitId;
        list.SelectedSuitIdRx.Watch(*itemGrid, [this, suitId](int selected) {
            const bool isSelected = selected == suitId;
            checkbox.object.Find<Image>()->picture =
                isSelected ? "checkboxSelected" : "checkboxNormal";
            card.color = isSelected ? selectedColor : UiKit::white;
        });
        OneClickRx(checkbox, [&list, suitId] { list.ToggleWishedSuit(suitId); });
    }

private:
    void AddItemCell(LookItem item) {
        const auto& tables = app.Get<Tables>();
        item = FillInQuality(tables, item);
        Rect& cell = itemGrid->AddChild("Cell").Place(6, 6, 0, 0);
        ShowItemCell(cell, GetImageUri(item), item.quality);
        OneClickRx(cell, [this, item] { ShowLookItemInfoAlert(app, item); });
    }

    Image& card;
    Rect& suitContent;
    Label& title;
    Rect& checkbox;
    WeakRef<Rect> itemGrid{};
};

}  // namespace

LegendWishList::LegendWishList(Object& object) : TableView(object) {
    const auto& ui = app.Get<UiKit>();
    padding = {ui.Dp(15), 0};  // space for the dialog's title and description
    SelectedSuitIdRx.Set(app.Get<Data>().account.Get().dream.wishSuitId);
    for (const Suit& suit : LegendSuits()) tableData.push_back(&suit);
}

LegendWishList::Cell& LegendWishList::MakeCell(Object& object) {
    return object.Add<LegendWishRow>();
}
