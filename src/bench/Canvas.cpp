#include "engine/screen/canvas/Canvas.h"

#include <epoxy/gl.h>

#include "bench/Areas.h"
#include "bench/Bars.h"
#include "bench/Phone.h"
#include "engine/screen/canvas/TableView.h"
#include "game/kit/view/Kit.h"
#include "game/kit/view/Screen.h"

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
    Cell& MakeCell(Object& object) override { return object.Add<PlayerCell>(); }
    float CellHeightAtIndex(int) const override { return 9 * app.Get<UiKit>().unit; }
};

class BoardScreen : public Screen {
public:
    using Screen::Screen;
    void Start() override {
        Screen::Start();
        board =
            &holder.AddChild("board").setTransform(holder.size.x, holder.size.y, 0, 0).Add<Board>();
        for (int place = 1; place <= 10000; ++place) board->tableData.push_back(place);
        board->UpdateContents();
    }

    Board* board = nullptr;
};

}  // namespace

void BenchCanvas(Bars& bars) {
    Phone phone;
    Canvas& canvas = phone.app.Provide<Canvas>(phone.app);
    ProvideKit(phone.app);
    phone.app.Get<UiKit>().SetCanvas(phone.app.root.AddChild("scene").Add<Rect>());
    const auto play = [&](int frames) {
        while (frames-- > 0) phone.app.Frame();
    };
    const auto open = [&]() -> BoardScreen& {
        auto& screen = Open<BoardScreen>(phone.app, "VC");
        screen.Show();
        play(20);
        canvas.Draw();
        glFinish();  // what waits to be drawn holds memory
        return screen;
    };

    const BoardScreen& screen = open();
    const double time = phone.PictureTime([&] {
        screen.board->rectScroll.SetOffset(screen.board->rectScroll.Offset() + 12);
        canvas.Draw();
    });
    bars.AtMost("a picture of a board of 10,000 rows, 540 x 960", time, 1000 / 60.0, "ms");

    const auto visit = [&] {
        open().HideAnim();
        play(20);
    };
    visit();
    const double memory = Phone::Megabytes();
    const int objects = Phone::GlObjects();
    for (int i = 0; i < 100; ++i) visit();
    bars.AtMost("100 openings of a screen: growth of memory", Phone::Megabytes() - memory, 1, "MB");
    bars.AtMost("100 openings of a screen: growth of GL objects", Phone::GlObjects() - objects, 0,
                "");
}
