#include "game/chat/view/Messages.h"

#include "engine/core/WallClock.h"
#include "game/account/IsFinalResponse.h"
#include "game/chat/ConversationId.h"
#include "game/chat/ImClient.h"
#include "game/chat/MessageTexts.h"
#include "game/chat/view/ChatWindow.h"
#include "game/data/GameDay.h"
#include "game/data/StructMe.h"
#include "game/match/view/FriendTiles.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/LoadingPlaceholder.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/PlayerName.h"
#include "game/ui/view/RunInScene.h"
#include "game/ui/view/TextOutline.h"

// Sizes in layout units.
static constexpr float rowHeight = 9, lastRowHeight = 11, tilesTop = 7, tilesHeight = 11;

// A row in the list of conversations.
class ConversationRow : public TableViewCell<Conversation> {
public:
    explicit ConversationRow(Object& object);
    void UpdateContent(const Conversation& conversation) override;

private:
    void Open();
    void StartLongPress();

    const UiKit& ui;
    Conversation shown;
    Image& head;
    Image& pin;
    Label &nickname, &content, &time;
    Image& unreadHolder;
    Label& unread;
    Loop::TweenId longPress = 0;
    bool isHeld = false;
};

ConversationRow::ConversationRow(Object& object)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      head(rect.AddChild("head").Place(6, 6, 2, 1.5f).Add<Image>()),
      pin(rect.AddChild("pin").Place(3, 3, 6.2f, 0.6f).Add<Image>("attribute/k38")),
      nickname(rect.AddChild("nickname").Place(19, 3, 9.5f, 1.5f).Add<Label>()),
      content(rect.AddChild("content").Place(27, 3, 9.5f, 4.8f).Add<Label>("", ui.Font(13))),
      time(rect.AddChild("time")
               .Place(12, 3, 29, 1.5f)
               .Add<Label>("", ui.Font(10, UiKit::no, Align::Right))),
      unreadHolder(
          rect.AddChild("unreadHolder").Place(3, 2.2f, 38, 5.2f).Add<Image>("", UiKit::red)),
      unread(unreadHolder.rect.AddChild("unread")
                 .Place(2.4f, 2.2f, 0.3f, 0)
                 .Add<Label>("", ui.Font(10, UiKit::white, Align::Centre, true))) {
    rect.size = {ui.Dp(43), ui.Dp(rowHeight)};
    head.radius = ui.Dp(3);
    unreadHolder.radius = ui.Dp(1.1f);
    AddOutline(unread, UiKit::red);
    unread.shrinks = true;  // a guild can have thousands of unread messages
    nickname.style = ui.Font(15, UiKit::title, Align::Left, true);
    rect.onDown = [this] { StartLongPress(); };
    rect.onUp = rect.onExit = [this] { app.loop.Stop(longPress); };
    rect.onClick = [this] {
        if (!isHeld) Open();
    };
}

void ConversationRow::UpdateContent(const Conversation& conversation) {
    const Data& data = app.Get<Data>();
    shown = conversation;
    LoadUrlAndInto(head, shown.faceURL, ImageType::s256Square);
    ShowPlayerName(nickname, shown.showName);
    pin.rect.Show(shown.isPinned);
    SetTruncatedText(content, PreviewOf(shown, data.me ? data.me->userId : 0));
    time.text =
        TimestampToString(std::to_string(shown.latestMsgSendTime), app.Get<WallClock>().Now());
    unreadHolder.rect.Show(shown.unreadCount > 0);
    unread.text = std::to_string(shown.unreadCount);
}

void ConversationRow::Open() {
    PlaySFX(app, "tap");
    if (shown.conversationType == SessionType::Group)
        OpenGuildChat(app, ParseId(shown.groupID), shown.showName);
    else
        OpenChat(app, ParseId(shown.userID), shown.showName);
}

static Task<> Delete(App& app, std::string conversationId) {
    if (!app.Get<ImClient>().HasLogin()) co_return ToastPlayer(app, "还没连上私信的网络…");
    const auto deleted = co_await app.Get<Api>().WithErrorToast(
        app.Get<ImClient>().DeleteConversation(std::move(conversationId)), noNetwork);
    if (deleted) ToastPlayer(app, "删除好了！");
}

// Remembers the id: by the time the player chooses, the row may show another conversation or no
// longer exist.
void ConversationRow::StartLongPress() {
    isHeld = false;
    longPress = app.loop.Delay(*this, 0.3, [this, id = shown.conversationID] {
        isHeld = true;
        ::Open<ActionSheet>(app, "ActionSheet").actions = {
            {"清空私信记录", [&app = app, id] { RunInScene(app, Delete(app, id)); }}};
    });
}

// --- the messages tab

Messages::Messages(Object& object)
    : TableView(object),
      ui(app.Get<UiKit>()),
      conversations(app),
      frame(ui.Card(rectScroll.content.AddChild("frame"))),
      guildHolder(rectScroll.content.AddChild("groupConversationsHolder")
                      .Place(43, rowHeight, 0, tilesTop + tilesHeight + 1)),
      guildRow(guildHolder.AddChild("row").Add<ConversationRow>()),
      emptyHolder(rectScroll.content.AddChild("emptyHolder")),
      waiting(rectScroll.content.AddChild("waiting")) {
    ui.Card(guildHolder);
    guildRow.rect.Place(43, rowHeight, 0, 0);
    rectScroll.content.AddChild("interactHolder")
        .Place(43, tilesHeight, 0, tilesTop)
        .Add<FriendTiles>();
    AddEmpty();
    conversations.changed.Listen(*this, [this] { Refresh(); });
    // The system may end a paused app without notice.
    app.Get<Window>().paused.Watch(*this, [this](bool isPaused) {
        if (isPaused) conversations.Save();
    });
    rectScroll.changed.Listen(*this, [this](float) { LoadMoreIfNeeded(); });
    // Updates the times on a new day, when "16:23" becomes "yesterday".
    app.Get<Data>().account.Watch(*this, &StructMe::timestamp, [this](std::int64_t) { Refresh(); });
}

Messages::Cell& Messages::MakeCell(Object& object) { return object.Add<ConversationRow>(); }

float Messages::CellHeightAtIndex(int index) const {
    return ui.Dp(index + 1 < int(tableData.size()) ? rowHeight : lastRowHeight);
}

void Messages::AddEmpty() {
    const float height = ui.Dp(32), top = ui.Dp(12);
    for (Rect* holder : {&emptyHolder, &waiting})
        holder->setTransform(ui.Dp(43), height, 0, top + (rect.size.y - top - height) / 2);
    waiting.Add<LoadingPlaceholder>();
    emptyHolder.AddChild("image").Place(24, 24, 9.5f, 0).Add<Image>("tabMessageSelected");
    emptyHolder.AddChild("content")
        .Place(43, 6, 0, 26)
        .Add<Label>("还没有人来信\n和好友打个招呼吧！", ui.Font(13, UiKit::black, Align::Centre));
}

void Messages::Refresh() {
    const auto& groups = conversations.Groups();
    guildHolder.Show(!groups.empty());
    if (!groups.empty()) guildRow.UpdateContent(groups.front());
    tableData = conversations.Private();
    const float top = ui.Dp(tilesTop + tilesHeight + 1 + (groups.empty() ? 0 : rowHeight + 1));
    padding = {top, ui.Dp(2)};
    UpdateContents();
    const bool isBlank = groups.empty() && tableData.empty();
    emptyHolder.Show(isBlank && conversations.IsLoaded());
    waiting.Show(isBlank && !conversations.IsLoaded());
    frame.rect.Show(!tableData.empty());
    const float below = ui.Dp(lastRowHeight - rowHeight);  // extra space below the last row
    const float rows = rectScroll.content.size.y - padding.x - padding.y - below;
    frame.rect.setTransform(ui.Dp(43), std::max(rows, 0.0f), 0, top);
}

void Messages::LoadMoreIfNeeded() {
    constexpr float rowsAhead = 3;
    if (rectScroll.Range() - rectScroll.Offset() < ui.Dp(rowsAhead * rowHeight))
        conversations.LoadMore();
}
