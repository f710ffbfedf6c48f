#include "game/match/view/AlertFriendsVsInvite.h"

#include <set>

#include "engine/core/Storage.h"
#include "engine/core/WorldTime.h"
#include "engine/screen/canvas/TableView.h"
#include "game/account/Account.h"
#include "game/chat/ImClient.h"
#include "game/chat/view/ChatWindow.h"
#include "game/data/GSubjects.h"
#include "game/data/RichText.h"
#include "game/guild/view/GuildDetailScreen.h"
#include "game/kit/view/ActionSheet.h"
#include "game/kit/view/NetImage.h"
#include "game/kit/view/OneClick.h"
#include "game/kit/view/PlaySFX.h"
#include "game/kit/view/PlayerName.h"
#include "game/kit/view/RunInScene.h"
#include "game/match/InviteService.h"
#include "game/match/view/FriendsVsInviteHeader.h"
#include "game/profile/Likes.h"
#include "game/profile/view/HomeScreen.h"
#include "game/profile/view/ProfileSheets.h"

static constexpr float rowHeight = 6.5f, most = 68;  // units

// The own guild may stand among the players, below 0.
static int UserOf(const FriendData& row) {
    if (row.guildId > 0) return -row.guildId;
    return row.toUser > 0 ? row.toUser : row.fromUser;
}

static UserList ListOf(FriendsVsType type) {
    return type == FriendsVsType::LikeMe   ? UserList::LikeMe
           : type == FriendsVsType::MeLike ? UserList::MeLike
                                           : UserList::Friends;
}

// --- rows

namespace {

class FriendRow : public TableViewCell<FriendData> {
public:
    FriendRow(Object& object, FriendsAndInviteList& list);
    void UpdateContent(const FriendData& row) override;

private:
    struct Action {
        const char* text;
        void (FriendRow::*press)();
        bool isDone = false;  // then it is grey
    };
    Action Offered() const;
    void Paint();

    void Invite();
    Task<> Ask(int asked);
    void Like();
    void Write();
    void AskToDislike();
    void OnRectClick();
    void Rest() { PlaySFX(app, "tap"); }

    const UiKit& ui;
    FriendsAndInviteList& list;
    Image &head, &online;
    Label &star, &nickname;
    Rect& button;
    Label& buttonText;
    int user = 0;
    std::string name;
};

}  // namespace

class FriendsAndInviteList : public TableView<FriendData> {
public:
    using TableView::TableView;

    FriendsVsType type{};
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
      star(rect.AddChild("star").Place(2, 5, 9, 0.75f).Add<Label>(AttributeIcon(38), ui.Font(15))),
      nickname(rect.AddChild("nickname").Place(16, 5, 9, 0.75f).Add<Label>()),
      button(rect.AddChild("button").Place(10, 4, 26.5f, 1.25f)),
      buttonText(ui.Button(button, "", ButtonType::Blue, 13)) {
    head.radius = ui.Dp(2.5f);
    online.radius = ui.Dp(0.7f);
    online.outline = ui.Dp(0.2f);
    nickname.style = ui.Font(15, UiKit::title, Align::Left, true);
    OneClickRx(rect, [this] { OnRectClick(); });
    OneClickRx(button, [this] { (this->*Offered().press)(); });
    app.Get<GSubjects>().relation.told.Listen(*this, [this](int changed, RelationshipType) {
        if (changed == user) Paint();
    });
}

void FriendRow::UpdateContent(const FriendData& row) {
    user = UserOf(row);
    name = row.nickname;
    LoadUrlAndInto(head, row.head, ImageType::s256Square);
    star.rect.Show(row.star);
    nickname.rect.Place(row.star ? 14 : 16, 5, row.star ? 11 : 9, 0.75f);
    ShowPlayerName(nickname, row.nickname, app.Get<WorldTime>().Now() < row.card);
    online.rect.Show(row.online);
    Paint();
}

FriendRow::Action FriendRow::Offered() const {
    if (list.type == FriendsVsType::FriendsAndInvite)
        return list.invited.contains(user) ? Action{"已发起", &FriendRow::Rest, true}
                                           : Action{"发起组队", &FriendRow::Invite};
    switch (app.Get<GSubjects>().relation.Get(user).Get().value_or(RelationshipType::NONE)) {
        case RelationshipType::FRIEND:
            return {"私信", &FriendRow::Write};
        case RelationshipType::MELIKE:
            return {"已赞", &FriendRow::AskToDislike, true};
        case RelationshipType::LIKEME:
            return {"回赞", &FriendRow::Like};
        default:
            return {"赞", &FriendRow::Like};
    }
}

void FriendRow::Paint() {
    const Action action = Offered();
    button.object.Find<UiButton>()->SetTypeButton(action.isDone ? ButtonType::Gray
                                                                : ButtonType::Blue);
    buttonText.text = action.text;
    buttonText.style.color = action.isDone ? UiKit::black : UiKit::white;
}

void FriendRow::OnRectClick() {
    PlaySFX(app, "tap");
    if (user < 0) return ShowGuild(app, -user);
    OpenHome(app, user);
}

void FriendRow::Write() {
    PlaySFX(app, "tap");
    OpenChat(app, user, name);
}

void FriendRow::Invite() {
    PlaySFX(app, "tap");
    if (app.Get<InviteService>().HasPaired()) return ToastPlayer(app, "你已经在一个小队中了！");
    if (!app.Get<ImClient>().HasLogin()) return ToastPlayer(app, "还没连上私信的网络…");
    list.invited.insert(user);
    Paint();
    app.loop.Run(*this, Ask(user));
}

// Who could not be reached can be asked again. The row may show another friend by then.
Task<> FriendRow::Ask(int asked) {
    auto& invites = app.Get<InviteService>();
    Task<bool> sending = asked < 0 ? invites.InviteGuildCreate(-asked, list.playMode)
                                   : invites.InviteCreate(asked, list.playMode);
    if (co_await sending) co_return;
    list.invited.erase(asked);
    Paint();
}

void FriendRow::Like() {
    PlaySFX(app, "like");
    (void)::Like(app, user);
}

void FriendRow::AskToDislike() {
    PlaySFX(app, "tap");
    Open<ActionSheet>(app, "ActionSheet").actions = {
        {"取消赞", [&app = app, id = user] { (void)TakeBackLike(app, id); }}};
}

// --- the dialog

void AlertFriendsVsInvite::Start() {
    if (type == FriendsVsType::FriendsAndInvite)
        app.Get<InviteService>().pairedUser.Watch(*this, [this](const auto& partner) {
            if (partner) Dismiss();  // somebody has said yes
        });
    const bool isList = type != FriendsVsType::Invite;
    const bool hasHeader = type != FriendsVsType::LikeMe && type != FriendsVsType::MeLike;
    const float header = hasHeader ? FriendsVsInviteHeader::height + 2 : 0;
    const float rows = users.empty() ? 14 : rowHeight * float(users.size());
    const float height = std::min(2 + header + (isList ? 7 + rows + 2 : 0), most);
    SetHeight(height);
    if (isList) AddList(height, header);
    if (hasHeader) {
        Rect& content = isList ? list->rectScroll.content : holder;
        content.AddChild("inviteHeaderHolder")
            .Place(39, FriendsVsInviteHeader::height, isList ? 0 : 2, 2)
            .Add<FriendsVsInviteHeader>();
    }
    Appear();
    if (type != FriendsVsType::LikeMe) return;
    app.Get<Storage>().SetString("TimeVisitLikeMe", std::to_string(app.Get<WorldTime>().Now()));
}

void AlertFriendsVsInvite::AddList(float height, float header) {
    list = &holder.AddChild("userListView").Place(39, height, 2, 0).Add<FriendsAndInviteList>();
    list->type = type;
    list->playMode = playMode;
    const float top = 2 + header;
    list->padding = {ui.Dp(top + 7), ui.Dp(2)};
    AddHead(top);
    const std::optional<Guild>& guild = app.Get<Data>().me->guild.Get();
    if (type == FriendsVsType::FriendsAndInvite && guild && guild->id > 0)
        list->tableData.push_back(
            {.nickname = guild->name, .head = guild->avatar, .guildId = guild->id});
    Append(users);
    isLoadFinish = users.size() < pageRows;
    list->rectScroll.changed.Listen(*this, [this](float) { LookForMore(); });
}

void AlertFriendsVsInvite::AddHead(float top) {
    Rect& content = list->rectScroll.content;
    const bool isLikeMe = type == FriendsVsType::LikeMe, isMeLike = type == FriendsVsType::MeLike;
    content.AddChild("userListTitleText")
        .Place(16, 3, 2.5f, top + 2)
        .Add<Label>(isMeLike   ? "我赞过"
                    : isLikeMe ? "赞过我"
                               : "好友列表",
                    ui.Font(15, UiKit::title, Align::Left, true));
    if (!isLikeMe && !isMeLike) {
        Rect& add = content.AddChild("addFriendButtonText").Place(10, 5, 26.5f, top + 1);
        add.Add<Label>("+ 加好友", ui.Font(13, UiKit::blue, Align::Right, true));
        OneClickRx(add, [this] {
            PlaySFX(app, "tap");
            AddFriend(app);
        });
    }
    if (!users.empty()) return;
    content.AddChild("empty")
        .Place(7, 7, 16, top + 6)
        .Add<Image>(isLikeMe   ? "likedMe"
                    : isMeLike ? "liked"
                               : "friends");
    content.AddChild("text")
        .Place(39, 3, 0, top + 14)
        .Add<Label>(isLikeMe   ? "还没有人赞过你"
                    : isMeLike ? "你还没有赞过谁"
                               : "互相点赞就会成为好友",
                    ui.Font(13, UiKit::black, Align::Centre));
}

void AlertFriendsVsInvite::Append(const std::vector<FriendData>& rows) {
    Relation& relation = app.Get<GSubjects>().relation;
    for (const FriendData& row : rows) {
        const bool isFriend = row.isFriend == 1 || ListOf(type) == UserList::Friends;
        relation.Set(UserOf(row), isFriend                        ? RelationshipType::FRIEND
                                  : type == FriendsVsType::LikeMe ? RelationshipType::LIKEME
                                                                  : RelationshipType::MELIKE);
        list->tableData.push_back(row);
    }
    list->UpdateContents();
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

int AlertFriendsVsInvite::CountPlayers() const {
    return int(std::ranges::count(list->tableData, 0, &FriendData::guildId));
}

// A page that fails is asked for again with the next move.
Task<> AlertFriendsVsInvite::LoadMore() {
    auto asked = app.Get<Api>().GetUserListAsync(ListOf(type), CountPlayers());
    const Outcome<FriendsListData> more = co_await asked;
    isLoading = false;
    if (!more) co_return;
    isLoadFinish = more.data.users.size() < pageRows;
    Append(more.data.users);
}

static Task<> LoadAndOpen(App& app, FriendsVsType type, TeamPlayMode playMode) {
    Outcome<FriendsListData> first{.ending = Ending::Answered};
    if (type != FriendsVsType::Invite) {
        const PlayerWaits waits(app);
        auto asked = app.Get<Api>().GetUserListAsync(ListOf(type), 0);
        first = co_await asked;
    }
    if (!first) co_return ToastPlayer(app, "网络连接坏了……");
    auto& dialog = Open<AlertFriendsVsInvite>(app, "AlertFriendsVsInvite");
    dialog.type = type;
    dialog.users = std::move(first.data.users);
    dialog.playMode = playMode;
}

void AlertInviteAndFriendsLoadAsync(App& app, FriendsVsType type, TeamPlayMode playMode) {
    RunInScene(app, LoadAndOpen(app, type, playMode));
}
