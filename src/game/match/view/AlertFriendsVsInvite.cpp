#include "game/match/view/AlertFriendsVsInvite.h"

#include <set>

#include "engine/core/WorldTime.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/Api.h"
#include "game/kit/view/NetImage.h"
#include "game/kit/view/OneClick.h"
#include "game/kit/view/PlaySFX.h"
#include "game/kit/view/PlayerName.h"
#include "game/match/InviteService.h"

static constexpr int page = 10;
static constexpr float rowHeight = 6.5f, most = 52;  // units

static int UserOf(const FriendData& row) { return row.toUser > 0 ? row.toUser : row.fromUser; }

// --- rows

namespace {

class FriendRow : public TableViewCell<FriendData> {
public:
    FriendRow(Object& object, FriendsAndInviteList& list);
    void UpdateContent(const FriendData& row) override;

private:
    void Invite();
    Task<> Ask(int asked);
    void Paint();

    const UiKit& ui;
    FriendsAndInviteList& list;
    Image &head, &online;
    Label& nickname;
    Rect& button;
    Label& buttonText;
    int user = 0;
};

}  // namespace

class FriendsAndInviteList : public TableView<FriendData> {
public:
    using TableView::TableView;

    TeamPlayMode playMode{};
    std::set<int> invited;  // since the dialog has opened

private:
    Cell& MakeCell(Object& object) override { return object.Add<FriendRow>(*this); }
    float CellHeightAtIndex(int) const override { return app.Get<UiKit>().Dp(rowHeight); }
};

FriendRow::FriendRow(Object& object, FriendsAndInviteList& list)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      list(list),
      head(rect.AddChild("head").Place(5, 5, 2.5f, 0.75f).Add<Image>()),
      online(rect.AddChild("online").Place(1.4f, 1.4f, 6.3f, 4.5f).Add<Image>("", UiKit::green)),
      nickname(rect.AddChild("nickname").Place(16, 5, 9, 0.75f).Add<Label>()),
      button(rect.AddChild("button").Place(10, 4, 26.5f, 1.25f)),
      buttonText(ui.Button(button, "", ButtonType::Blue, 13)) {
    head.radius = ui.Dp(2.5f);
    online.radius = ui.Dp(0.7f);
    online.outline = ui.Dp(0.2f);
    nickname.style = ui.Font(15, UiKit::title, Align::Left, true);
    OneClickRx(button, [this] { Invite(); });
}

void FriendRow::UpdateContent(const FriendData& row) {
    user = UserOf(row);
    LoadUrlAndInto(head, row.head, ImageType::s256Square);
    ShowPlayerName(nickname, row.nickname, app.Get<WorldTime>().Now() < row.card);
    online.rect.Show(row.online);
    Paint();
}

void FriendRow::Paint() {
    const bool isAsked = list.invited.contains(user);
    button.object.Find<UiButton>()->SetTypeButton(isAsked ? ButtonType::Gray : ButtonType::Blue);
    buttonText.text = isAsked ? "已发起" : "发起组队";
    buttonText.style.color = isAsked ? UiKit::black : UiKit::white;
}

void FriendRow::Invite() {
    PlaySFX(app, "tap");
    auto& invites = app.Get<InviteService>();
    if (invites.HasPaired()) return ToastPlayer(app, "你已经在一个小队中了！");
    if (!list.invited.insert(user).second) return;
    Paint();
    app.loop.Run(*this, Ask(user));
}

// Who could not be reached can be asked again. The row may show another friend by then.
Task<> FriendRow::Ask(int asked) {
    Task<bool> sending = app.Get<InviteService>().InviteCreate(asked, list.playMode);
    if (co_await sending) co_return;
    list.invited.erase(asked);
    Paint();
}

// --- the dialog

void AlertFriendsVsInvite::Start() {
    const float rows = std::clamp(rowHeight * float(users.size()), 16.0f, most);
    Open(9 + rows + 2);
    AddTitle("好友列表", 3);
    if (users.empty()) {
        holder.AddChild("empty").Place(8, 8, 17.5f, 9).Add<Image>("friends");
        holder.AddChild("text")
            .Place(43, 3, 0, 18.5f)
            .Add<Label>("互相点赞就会成为好友", ui.Font(15, UiKit::black, Align::Centre));
        return;
    }
    list = &holder.AddChild("userListView").Place(39, rows, 2, 8).Add<FriendsAndInviteList>();
    list->playMode = playMode;
    list->tableData = std::move(users);
    list->UpdateContents();
    isLoadFinish = list->tableData.size() < page;
    list->rectScroll.changed.Listen(*this, [this](float) { LookForMore(); });
}

void AlertFriendsVsInvite::LookForMore() {
    constexpr float rowsAhead = 3;
    const auto& scroll = list->rectScroll;
    if (isLoading || isLoadFinish ||
        scroll.Range() - scroll.Offset() > ui.Dp(rowsAhead * rowHeight))
        return;
    isLoading = true;
    app.loop.Run(*this, LoadMore());
}

// A page that fails is asked for again with the next move.
Task<> AlertFriendsVsInvite::LoadMore() {
    auto asked = app.Get<Api>().GetUserListAsync(UserList::Friends, int(list->tableData.size()));
    const Outcome<FriendsListData> more = co_await asked;
    isLoading = false;
    if (!more) co_return;
    isLoadFinish = more.data.users.size() < page;
    list->tableData.insert(list->tableData.end(), more.data.users.begin(), more.data.users.end());
    list->UpdateContents();
}

static Task<> LoadAndOpen(App& app, TeamPlayMode playMode) {
    Outcome<FriendsListData> friends;
    {
        const PlayerWaits waits(app);
        auto asked = app.Get<Api>().GetUserListAsync(UserList::Friends, 0);
        friends = co_await asked;
    }
    if (!friends) co_return ToastPlayer(app, "网络连接坏了……");
    auto& dialog = Open<AlertFriendsVsInvite>(app, "AlertFriendsVsInvite");
    dialog.users = std::move(friends.data.users);
    dialog.playMode = playMode;
}

void AlertInviteAndFriendsLoadAsync(App& app, TeamPlayMode playMode) {
    app.loop.Run(app.Get<UiKit>(), LoadAndOpen(app, playMode));
}
