#include "game/kit/view/LegendWishList.h"

#include "engine/screen/canvas/Grid.h"
#include "game/data/Data.h"
#include "game/data/Looks.h"
#include "game/data/PlayerLevel.h"
#include "game/kit/view/AlertProgress.h"
#include "game/kit/view/ItemCell.h"
#include "game/kit/view/OneClick.h"

namespace {

class LegendWishRow : public TableViewCell<const Suit*> {
public:
    explicit LegendWishRow(Object& object)
        : TableViewCell(object),
          holder(rect.AddChild("holder").Place(38, 11, 3, 0)),
          title(holder.AddChild("title").Place(38, 4, 0, 0).Add<Label>()),
          checkbox(holder.AddChild("checkbox")) {
        const auto& ui = app.Get<UiKit>();
        title.style = ui.Font(15, UiKit::title);
        title.style.bold = true;
        checkbox.setTransform(ui.Dp(3), ui.Dp(3), ui.Dp(0.5f), true, ui.Dp(2.5f), true);
        checkbox.Add<Image>("checkboxNormal");
    }

    void UpdateContent(const Suit* const& suit) override {
        auto& list = static_cast<LegendWishList&>(*attachedTvc);
        title.text = suit->title;
        if (pieces) pieces->object.Destroy();
        pieces = holder.AddChild("gridLayout").Place(38, 6, 0, 4);
        for (const LookItem& piece : suit->Items()) AddPiece(piece);
        const auto& ui = app.Get<UiKit>();
        pieces->Add<Grid>(7, glm::vec2(ui.Dp(6)), glm::vec2(ui.Dp(1), 0)).Arrange();

        const int suitId = suit->suitId;
        list.SelectedSuitIdRx.Watch(*pieces, [this, suitId](int selected) {
            checkbox.object.Find<Image>()->picture =
                selected == suitId ? "checkboxSelected" : "checkboxNormal";
        });
        OneClickRx(checkbox, [&list, suitId] { list.Toggle(suitId); });
    }

private:
    void AddPiece(LookItem piece) {
        const auto& tables = app.Get<Tables>();
        piece = WithQuality(tables, piece);
        Rect& cell = pieces->AddChild("Cell").Place(6, 6, 0, 0);
        ShowItemCell(cell, GetImageUri(piece), piece.quality);
        OneClickRx(cell, [this, piece] { ShowInfo(piece); });
    }

    // The player's own piece, if they have it.
    void ShowInfo(LookItem piece) {
        const auto& me = app.Get<Data>().me;
        int level = 1;
        if (me) {
            const auto take = [&](const LookItem& own) {
                if (own.IsSamePiece(piece)) piece = own;
            };
            for (const LookItem& own : me->itemLook.Get()) take(own);
            for (const auto& own : me->equipLook)
                if (own) take(*own);
            level = GetLevel(app.Get<Tables>(), me->medal.Get()).level;
        }
        const auto facade = ToLookFacade(app.Get<Tables>(), piece, me != nullptr, level);
        if (facade) AlertLookItemInfoAndProgress(app, *facade, piece);
    }

    Rect& holder;
    Label& title;
    Rect& checkbox;
    Ref<Rect> pieces{};
};

}  // namespace

LegendWishList::LegendWishList(Object& object) : TableView(object) {
    const auto& ui = app.Get<UiKit>();
    padding = {ui.Dp(15), 0};  // for the dialog's title and text
    SelectedSuitIdRx.Set(app.Get<Data>().dream.Get().wishSuitId);
    for (const Suit& suit : LegendSuits()) tableData.push_back(&suit);
}

LegendWishList::Cell& LegendWishList::MakeCell(Object& object) {
    return object.Add<LegendWishRow>();
}
