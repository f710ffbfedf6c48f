#include "game/chat/view/Messages.h"

#include "engine/core/WallClock.h"
#include "engine/screen/Window.h"
#include "game/account/IsFinalResponse.h"
#include "game/chat/ConversationId.h"
#include "game/chat/ImClient.h"
#include "game/chat/MessageTexts.h"
#include "game/data/Data.h"
#include "game/data/GameDay.h"
#include "game/match/view/FriendTiles.h"
#include "game/ui/view/ActionSheet.h"
#include "game/ui/view/LoadingPlaceholder.h"
#include "game/ui/view/NetImage.h"
#include "game/ui/view/OpenScreens.h"
#include "game/ui/view/PlaySFX.h"
#include "game/ui/view/PlayerName.h"
#include "game/ui/view/RunInScene.h"
#include "game/ui/view/TextOutline.h"

// Sizes in layout units.
static constexpr float rowHeight = 9, lastRowHeight = 11, tilesTop = 7, tilesHeight = 11;

class ConversationRow : public TableViewCell<Conversation> {
public:
    explicit ConversationRow(Object& object);
    void UpdateContent(const Conversation& conversation) override;

private:
    void Open();
    void StartLongPress();

    const UiKit& ui;
    Conversation displayedConversation;
    Image& photo;
    Image& pinIcon;
    Label &nickname, &content, &time;
    Image& unreadHolder;
    Label& unread;
    Loop::TweenId longPressTimer = 0;
    bool wasLongPressed = false;
};

ConversationRow::ConversationRow(Object& object)
    : TableViewCell(object),
      ui(app.Get<UiKit>()),
      photo(rect.AddChild("head").Place(6, 6, 2, 1.5f).Add<Image>()),
      pinIcon(rect.AddChild("pin").Place(3, 3, 6.2f, 0.6f).Add<Image>("attribute/k38")),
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
    photo.cornerRadius = ui.Dp(3);
    unreadHolder.cornerRadius = ui.Dp(1.1f);
    AddOutline(unread, UiKit::red);
    unread.shrinksToFit = true;  // a guild can have thousands of unread messages
    nickname.style = ui.Font(15, UiKit::title, Align::Left, true);
    rect.onDown = [this] { StartLongPress(); };
    rect.onUp = rect.onExit = [this] { app.loop.Stop(longPressTimer); };
    rect.onClick = [this] {
        if (!wasLongPressed) Open();
    };
}

void ConversationRow::UpdateContent(const Conversation& conversation) {
    const Data& data = app.Get<Data>();
    displayedConversation = conversation;
    LoadUrlAndInto(photo, displayedConversation.faceURL, ImageType::s256Square);
    ShowPlayerName(nickname, displayedConversation.showName);
    pinIcon.rect.SetVisible(displayedConversation.isPinned);
    SetTruncatedText(content, GetConversationPreview(displayedConversation, data.MyUserId()));
    time.text = TimestampToString(std::to_string(displayedConversation.latestMsgSendTime),
                                  app.Get<WallClock>().Now());
    unreadHolder.rect.SetVisible(displayedConversation.unreadCount > 0);
    unread.text = std::to_string(displayedConversation.unreadCount);
}

void ConversationRow::Open() {
    PlaySFX(app, "tap");
    if (displayedConversation.conversationType == SessionType::Group)
        OpenGuildChat(app, ParsePlayerOrGuildId(displayedConversation.groupID),
                      displayedConversation.showName);
    else
        OpenChat(app, ParsePlayerOrGuildId(displayedConversation.userID),
                 displayedConversation.showName);
}

static Task<> DeleteConversation(App& app, std::string conversationId) {
    if (!app.Get<ImClient>().HasLogin()) co_return ToastPlayer(app, "还没连上私信的网络……");
    const auto response = co_await app.Get<Api>().WithErrorToast(
        app.Get<ImClient>().DeleteConversation(std::move(conversationId)), noNetworkText);
    if (response) ToastPlayer(app, "删除好了！");
}

// Remembers the id of the conversation: by the time the player chooses an action, the row may show
// another conversation or no longer exist.
void ConversationRow::StartLongPress() {
    wasLongPressed = false;
    longPressTimer = app.loop.Delay(*this, 0.3, [this, id = displayedConversation.conversationID] {
        wasLongPressed = true;
        ::Open<ActionSheet>(app, "ActionSheet").actions = {
            {"清空私信记录", [&app = app, id] { RunInScene(app, DeleteConversation(app, id)); }}};
    });
}

Messages::Messages(Object& object)
    : TableView(object),
      ui(app.Get<UiKit>()),
      conversations(app),
      frame(ui.Card(rectScroll.content.AddChild("frame"))),
      guildHolder(rectScroll.content.AddChild("groupConversationsHolder")
                      .Place(43, rowHeight, 0, tilesTop + tilesHeight + 1)),
      guildConversationRow(guildHolder.AddChild("row").Add<ConversationRow>()),
      emptyHolder(rectScroll.content.AddChild("emptyHolder")),
      loadingPlaceholder(rectScroll.content.AddChild("waiting")) {
    ui.Card(guildHolder);
    guildConversationRow.rect.Place(43, rowHeight, 0, 0);
    rectScroll.content.AddChild("interactHolder")
        .Place(43, tilesHeight, 0, tilesTop)
        .Add<FriendTiles>();
    AddEmptyHint();
    conversations.conversationListChanged.Listen(*this, [this] { UpdateConversationRows(); });
    // Saves the list when the player leaves the app, because the system may end a paused app
    // without notice.
    app.Get<Window>().isPaused.Watch(*this, [this](bool isPaused) {
        if (isPaused) conversations.SaveConversationCache();
    });
    rectScroll.scrollPositionChanged.Listen(*this,
                                            [this](float) { LoadMoreConversationsIfNeeded(); });
}

// Fills the rows, and updates their times at midnight: "16:23" then becomes "12-30 16:23".
void Messages::Update() {
    const std::string today = TimestampToDate(app.Get<WallClock>().Now());
    if (std::exchange(lastUpdateDate, today) != today) UpdateConversationRows();
}

Messages::Cell& Messages::MakeCell(Object& object) { return object.Add<ConversationRow>(); }

float Messages::CellHeightAtIndex(int index) const {
    return ui.Dp(index + 1 < int(tableData.size()) ? rowHeight : lastRowHeight);
}

void Messages::AddEmptyHint() {
    const float height = ui.Dp(32), top = ui.Dp(12);
    for (Rect* holder : {&emptyHolder, &loadingPlaceholder})
        holder->setTransform(ui.Dp(43), height, 0, top + (rect.size.y - top - height) / 2);
    loadingPlaceholder.Add<LoadingPlaceholder>();
    emptyHolder.AddChild("image").Place(24, 24, 9.5f, 0).Add<Image>("tabMessageSelected");
    emptyHolder.AddChild("content")
        .Place(43, 6, 0, 26)
        .Add<Label>("还没有人来信\n去「好友」里邀请朋友，打个招呼吧！",
                    ui.Font(13, UiKit::black, Align::Centre));
}

void Messages::UpdateConversationRows() {
    const auto& groups = conversations.GuildConversations();
    guildHolder.SetVisible(!groups.empty());
    if (!groups.empty()) guildConversationRow.UpdateContent(groups.front());
    tableData = conversations.Private();
    const float top = ui.Dp(tilesTop + tilesHeight + 1 + (groups.empty() ? 0 : rowHeight + 1));
    padding = {top, ui.Dp(2)};
    UpdateContents();
    const bool isEmpty = groups.empty() && tableData.empty();
    emptyHolder.SetVisible(isEmpty && conversations.AreConversationsLoaded());
    loadingPlaceholder.SetVisible(isEmpty && !conversations.AreConversationsLoaded());
    frame.rect.SetVisible(!tableData.empty());
    const float extraSpace = ui.Dp(lastRowHeight - rowHeight);
    const float rowsHeight = rectScroll.content.size.y - padding.x - padding.y - extraSpace;
    frame.rect.setTransform(ui.Dp(43), std::max(rowsHeight, 0.0f), 0, top);
}

void Messages::LoadMoreConversationsIfNeeded() {
    constexpr float rowsAhead = 3;
    if (rectScroll.GetMaxScrollOffset() - rectScroll.GetScrollOffset() <
        ui.Dp(rowsAhead * rowHeight))
        conversations.LoadMore();
}
