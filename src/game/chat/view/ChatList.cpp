#include "game/chat/view/ChatList.h"

#include <ranges>

#include "engine/core/WallClock.h"
#include "engine/screen/canvas/Canvas.h"
#include "game/chat/ImClient.h"
#include "game/chat/MessageTexts.h"
#include "game/chat/view/ChatBubble.h"
#include "game/data/GameDay.h"
#include "game/ui/view/LoadingPlaceholder.h"

static constexpr int pageSize = 20;

ChatList::ChatList(Object& object)
    : TableView(object),
      ui(app.Get<UiKit>()),
      im(app.Get<ImClient>()),
      textMeasuringLabel(rect.AddChild("ruler").Add<Label>("", ui.Font(15))),
      emptyChatGreeting(rect.AddChild("greeting")),
      loadingPlaceholder(rect.AddChild("waiting")) {
    const float left = ui.xPad() + ui.Dp(2), width = ui.Dp(43);
    loadingPlaceholder.setTransform(width, ui.Dp(14), left, ui.Dp(14.5f)).Add<LoadingPlaceholder>();
    emptyChatGreeting.setTransform(width, ui.Dp(3), left, ui.Dp(20))
        .Add<Label>("还没有聊过，打个招呼吧！", ui.Font(13, UiKit::faded, Align::Centre));
    emptyChatGreeting.acceptsTouches = false;
    emptyChatGreeting.SetVisible(false);
    textMeasuringLabel.rect.SetVisible(false);
    textMeasuringLabel.usesMarkup = false;
    padding = {ui.Dp(2), ui.Dp(1)};
    rectScroll.scrollPositionChanged.Listen(*this, [this](float) { LoadOlderMessagesIfNeeded(); });
    rect.onClick = [this] { messageListTouched.Emit(); };
}

// Updates the times at midnight: "16:23" then becomes "12-30 16:23".
void ChatList::Update() {
    const std::string today = TimestampToDate(app.Get<WallClock>().Now());
    if (std::exchange(lastUpdateDate, today) != today) UpdateContents();
}

ChatList::Cell& ChatList::MakeCell(Object& object) { return object.Add<ChatBubble>(*this); }

ChatRow ChatList::MakeChatRow(const ChatMessage& message) {
    if (IsInvitation(message)) return {message, {ui.Dp(12), ui.Dp(8)}};
    const float maxWidth = ui.Dp(25);
    textMeasuringLabel.text = GetMessageText(message);
    const glm::vec2 size = textMeasuringLabel.GetTextSize(maxWidth);
    return {message, {std::min(size.x, maxWidth), std::max(size.y, ui.Dp(3))}};
}

float ChatList::CellHeightAtIndex(int index) const {
    const ChatRow& row = tableData[index];
    if (IsSystemMessage(row.message)) return ui.Dp(8);
    return row.textSize.y + ui.Dp(ShowsSenderName(app, row.message) ? 9.5f : 6);
}

Task<bool> ChatList::LoadNewestMessages() {
    isLoading = true;
    const Response<HistoryPage> page = co_await im.GetHistory(conversationId, 0, "", pageSize);
    isLoading = false;
    if (page) AddMessagePage(page.data, true);
    co_return bool(page);
}

// Sorts a message that is not delivered yet below the message after which it was written.
static std::pair<std::int64_t, bool> GetSortKey(const ChatRow& row) {
    return {row.message.seq, row.message.status != MessageStatus::Sent};
}

void ChatList::InsertMessage(const ChatMessage& message) {
    std::erase_if(tableData,
                  [&](const ChatRow& row) { return IsSameMessage(row.message, message); });
    const ChatRow row = MakeChatRow(message);
    tableData.insert(std::ranges::upper_bound(tableData, GetSortKey(row), {}, GetSortKey), row);
}

// Updates the unsent messages in the list. Leaves out messages that belong to an older page that is
// not loaded yet. This includes those that were delivered meanwhile: they appear with their page.
void ChatList::UpdateUnsentMessages() {
    std::erase_if(tableData, [this](const ChatRow& row) {
        return GetSortKey(row).second || row.message.seq < oldestSequenceNumber;
    });
    for (const ChatMessage& message : im.GetUnsent(conversationId))
        if (message.seq >= oldestSequenceNumber) InsertMessage(message);
    emptyChatGreeting.SetVisible(hasLoadedHistory && tableData.empty());
    loadingPlaceholder.SetVisible(!hasLoadedHistory && tableData.empty());
}

void ChatList::AddMessagePage(const HistoryPage& page, bool isFirst) {
    const std::size_t oldRowCount = tableData.size();
    hasLoadedHistory |= isFirst;
    for (const ChatMessage& message : page.messageList) InsertMessage(message);
    hasOlderMessages = !page.isEnd;
    oldestSequenceNumber = page.isEnd ? 0 : page.lastMinSeq;
    UpdateUnsentMessages();
    if (!isFirst) return AddCellTop(int(tableData.size() - oldRowCount));
    UpdateContents();
    ScrollToEnd(false);
}

void ChatList::LoadOlderMessagesIfNeeded() {
    if (isKeyboardMoving) return;
    if (app.Get<Canvas>().touchDispatcher.IsDragging(DragAxis::Vertical)) messageListTouched.Emit();
    if (!hasOlderMessages || isLoading || tableData.empty()) return;
    if (rectScroll.GetMaxScrollOffset() <= 0 || rectScroll.GetScrollOffset() > rect.size.y) return;
    isLoading = true;
    app.loop.Run(*this, LoadOlderMessages());
}

Task<> ChatList::LoadOlderMessages() {
    const ChatMessage oldest = tableData.front().message;
    const Response<HistoryPage> page =
        co_await im.GetHistory(conversationId, oldest.seq, oldest.clientMsgID, pageSize);
    isLoading = false;
    if (!page) co_return;
    AddMessagePage(page.data, false);
}

void ChatList::AddMessage(const ChatMessage& message) {
    const float distanceToEnd = rectScroll.GetMaxScrollOffset() - rectScroll.GetScrollOffset();
    const std::size_t oldRowCount = tableData.size();
    if (message.groupID.empty())  // in private chats, all messages show the sender's current photo
        for (ChatRow& row : tableData)
            if (row.message.sendID == message.sendID)
                row.message.senderFaceUrl = message.senderFaceUrl;
    InsertMessage(message);
    UpdateUnsentMessages();
    UpdateContents();
    const bool isReadingOlder = distanceToEnd > rect.size.y;
    if (tableData.size() > oldRowCount && !isReadingOlder) ScrollToEnd(true);
}

std::int64_t ChatList::GetNewestSequenceNumber() const {
    if (!tableData.empty()) return tableData.back().message.seq;
    return hasLoadedHistory ? 0 : ImClient::unknownSequenceNumber;
}

// Returns the sequence number up to which the player has read the chat. This is the newest message
// by others. The player's own messages do not count: a message that others sent just before them
// may still be on its way. If all loaded messages are the player's own, this returns
// `oldestSequenceNumber`, because all messages by others are older than that.
std::int64_t ChatList::GetNewestReceivedSequenceNumber() const {
    const auto isByOther = [this](const ChatRow& row) { return !IsMine(app, row.message); };
    const auto newest = std::ranges::find_if(tableData | std::views::reverse, isByOther);
    if (!hasLoadedHistory) return 0;
    return newest != tableData.rend() ? newest->message.seq : oldestSequenceNumber;
}

void ChatList::ShowUnsentMessages() {
    UpdateUnsentMessages();
    UpdateContents();
}

void ChatList::ScrollToEnd(bool isAnimated) {
    if (rectScroll.GetMaxScrollOffset() <= 0) return;
    if (isAnimated) return rectScroll.ScrollSmoothlyTo(rectScroll.GetMaxScrollOffset());
    rectScroll.SetOffset(rectScroll.GetMaxScrollOffset());
    ScrollToBottomWithoutAnim();
}

void ChatList::ResizeForKeyboard(float oldHeight, float newHeight) {
    const bool isKeyboardOpening = newHeight > oldHeight;
    isKeyboardMoving = true;
    willListenScrollPosChanged = false;
    rectScroll.scrollVelocity = 0;
    TableViewResize(oldHeight, newHeight);
    if (isKeyboardOpening) ScrollToEnd(true);
    app.loop.Delay(*this, isKeyboardOpening ? 0.35 : 0.15,
                   [this, moveNumber = ++keyboardMoveCount] {
                       if (moveNumber != keyboardMoveCount) return;
                       preScrollPos = rectScroll.GetNormalisedScrollPosition();
                       willListenScrollPosChanged = true;
                       isKeyboardMoving = false;
                   });
}
