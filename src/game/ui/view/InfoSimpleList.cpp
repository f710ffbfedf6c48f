#include "game/ui/view/InfoSimpleList.h"

#include "engine/core/WallClock.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OneClick.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/PlayerName.h"

namespace {

class PlayerListRow : public TableViewCell<InfoSimple> {
public:
    explicit PlayerListRow(Object& object)
        : TableViewCell(object),
          head(rect.AddChild("head").Place(5, 5, 2.5f, 0).Add<Image>("empty")),
          nickname(rect.AddChild("nickname").Place(16, 5, 9, 0).Add<Label>()),
          button(rect.AddChild("button")) {
        const auto& ui = app.Get<UiKit>();
        head.cornerRadius = head.rect.size.x / 2;
        nickname.style = ui.Font(15, UiKit::black);
        button.setTransform(ui.Dp(10), ui.Dp(4), ui.Dp(2.5f), true, ui.Dp(0.5f), false);
        ui.Button(button, "查看", ButtonType::Blue, 13);
    }

    void UpdateContent(const InfoSimple& user) override {
        LoadUrlAndInto(head, user.image1, ImageType::s256Square);
        const auto* time = app.Find<WallClock>();
        ShowPlayerName(nickname, user.name, time && user.cardExpireAt > time->Now());
        const auto open = [this, user] {
            PlaySFX(app, "tap");
            const auto& list = static_cast<InfoSimpleList&>(*tableView);
            if (list.OnUserTap) list.OnUserTap(user);
        };
        OneClickRx(rect, open);
        OneClickRx(button, open);
    }

private:
    Image& head;  // the player's photo
    Label& nickname;
    Rect& button;
};

}  // namespace

InfoSimpleList::InfoSimpleList(Object& object) : TableView(object) {
    UserDataList.Watch(*this, [this](const auto&) { hasListChanged = true; });
}

InfoSimpleList::Cell& InfoSimpleList::MakeCell(Object& object) {
    return object.Add<PlayerListRow>();
}

// Updates the rows only once per frame, even if several players were added.
void InfoSimpleList::Update() {
    if (!std::exchange(hasListChanged, false)) return;
    tableData = UserDataList.Get();
    UpdateContents();
}

void InfoSimpleList::Reset() {
    TableView::Reset();
    UserDataList.Set({});
}
