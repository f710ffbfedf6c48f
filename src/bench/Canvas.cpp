#include "bench/Areas.h"
#include "bench/Bars.h"
#include "bench/Phone.h"
#include "engine/screen/canvas/Canvas.h"
#include "engine/screen/canvas/TableView.h"
#include "game/kit/view/UiKit.h"

namespace {

// A row of a board: a card with a picture, a name, a line of text and a button.
class PlayerCell : public TableViewCell<int> {
public:
    explicit PlayerCell(Object& object) : TableViewCell(object) {
        const UiKit& kit = app.Get<UiKit>();
        kit.Card(rect);
        rect.AddChild("picture").Place(6, 6, 2, 1).Add<Image>("star");
        name = &rect.AddChild("name").Place(16, 3, 10, 1).Add<Label>("", kit.Font(15));
        rect.AddChild("dream")
            .Place(20, 3, 10, 4)
            .Add<Label>("<color=#AC91FF>今晚</color>的梦里有星星 <sprite name=\"moon\">",
                        kit.Font(12));
        kit.Button(rect.AddChild("like").Place(9, 4, 32, 2), "喜欢");
    }

    void UpdateContent(const int& place) override { name->text = std::to_string(place) + " 旅人"; }

private:
    Label* name;
};

class Board : public TableView<int> {
public:
    using TableView::TableView;
    Cell& MakeCell(Object& object) override {
        RectOf(object).setTransform(rect.size.x, CellHeightAtIndex(0), 0, 0);
        return object.Add<PlayerCell>();
    }
    float CellHeightAtIndex(int) const override { return 9 * app.Get<UiKit>().unit; }
};

}  // namespace

// The interface alone: a long board that scrolls.
void BenchCanvas(Bars& bars) {
    Phone phone;
    Canvas& canvas = phone.app.Provide<Canvas>(phone.app);
    const UiKit& kit = phone.app.Provide<UiKit>(phone.app);
    Rect& page = phone.app.root.AddChild("page").Add<Rect>();
    page.Add<Image>("", UiKit::page);
    Rect& holder = page.AddChild("board").setTransform(kit.screenWidth, kit.screenHeight, 0, 0);
    Board& board = holder.Add<Board>();
    for (int place = 1; place <= 500; ++place) board.tableData.push_back(place);
    board.UpdateContents();

    const double time = phone.PictureTime([&] {
        board.rectScroll.SetOffset(board.rectScroll.Offset() + 12);
        canvas.Draw();
    });
    bars.AtMost("a picture of the interface, 540 x 960", time, 1000 / 60.0, "ms");
}
