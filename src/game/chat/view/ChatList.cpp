#include "game/chat/view/ChatList.h"

#include <ranges>

#include "engine/screen/canvas/Canvas.h"
#include "game/chat/ImClient.h"
#include "game/chat/MessageTexts.h"
#include "game/chat/view/ChatBubble.h"
#include "game/ui/view/LoadingPlaceholder.h"

static constexpr int pageSize = 20;

ChatList::ChatList(Object& object)
    : TableView(object),
      ui(app.Get<UiKit>()),
      im(app.Get<ImClient>()),
      ruler(rect.AddChild("ruler").Add<Label>("", ui.Font(15))),
      greeting(rect.AddChild("greeting")),
      placeholder(rect.AddChild("waiting")) {
    const float left = ui.xPad() + ui.Dp(2), width = ui.Dp(43);
    placeholder.setTransform(width, ui.Dp(14), left, ui.Dp(14.5f)).Add<LoadingPlaceholder>();
    greeting.setTransform(width, ui.Dp(3), left, ui.Dp(20))
        .Add<Label>("还没有聊过，打个招呼吧！", ui.Font(13, UiKit::faded, Align::Centre));
    greeting.takesTouch = false;
    greeting.Show(false);
    ruler.rect.Show(false);
    ruler.markup = false;
    padding = {ui.Dp(2), ui.Dp(1)};
    rectScroll.changed.Listen(*this, [this](float) { LoadOlderIfNeeded(); });
    rect.onClick = [this] { touched.Emit(); };
}

ChatList::Cell& ChatList::MakeCell(Object& object) { return object.Add<ChatBubble>(*this); }

ChatRow ChatList::Measure(const ChatMessage& message) {
    if (IsInvitation(message)) return {message, {ui.Dp(12), ui.Dp(8)}};
    const float widest = ui.Dp(25);
    ruler.text = TextOf(message);
    const glm::vec2 size = ruler.Preferred(widest);
    return {message, {std::min(size.x, widest), std::max(size.y, ui.Dp(3))}};
}

float ChatList::CellHeightAtIndex(int index) const {
    const ChatRow& row = tableData[index];
    if (IsSystemMessage(row.message)) return ui.Dp(8);
    return row.size.y + ui.Dp(HasSenderName(app, row.message) ? 9.5f : 6);
}

Task<bool> ChatList::LoadNewest() {
    isLoading = true;
    const Response<HistoryPage> page = co_await im.GetHistory(conversationId, 0, "", pageSize);
    isLoading = false;
    if (page) AddPage(page.data, true);
    co_return bool(page);
}

// Sorts a message that is not delivered yet below the message after which it was written.
static std::pair<std::int64_t, bool> PlaceOf(const ChatRow& row) {
    return {row.message.seq, row.message.status != MessageStatus::Sent};
}

void ChatList::Put(const ChatMessage& message) {
    std::erase_if(tableData, [&](const ChatRow& row) { return IsSame(row.message, message); });
    const ChatRow row = Measure(message);
    tableData.insert(std::ranges::upper_bound(tableData, PlaceOf(row), {}, PlaceOf), row);
}

// Shows unsent messages only where the messages around them are loaded. Removes delivered ones that
// are older than the loaded pages, too: they come with their page.
void ChatList::PutUnsent() {
    std::erase_if(tableData, [this](const ChatRow& row) {
        return PlaceOf(row).second || row.message.seq < oldestSeq;
    });
    for (const ChatMessage& text : im.GetUnsent(conversationId))
        if (text.seq >= oldestSeq) Put(text);
    greeting.Show(isLoaded && tableData.empty());
    placeholder.Show(!isLoaded && tableData.empty());
}

void ChatList::AddPage(const HistoryPage& page, bool isFirst) {
    const std::size_t before = tableData.size();
    isLoaded |= isFirst;
    for (const ChatMessage& message : page.messageList) Put(message);
    willLoad = !page.isEnd;
    oldestSeq = page.isEnd ? 0 : page.lastMinSeq;
    PutUnsent();
    if (!isFirst) return AddCellTop(int(tableData.size() - before));
    UpdateContents();
    ScrollToEnd(false);
}

void ChatList::LoadOlderIfNeeded() {
    if (isKeyboardMoving) return;
    if (app.Get<Canvas>().touchDispatcher.IsDragging(DragAxis::Vertical)) touched.Emit();
    if (!willLoad || isLoading || tableData.empty()) return;
    if (rectScroll.Range() <= 0 || rectScroll.Offset() > rect.size.y) return;
    isLoading = true;
    app.loop.Run(*this, LoadOlder());
}

Task<> ChatList::LoadOlder() {
    const ChatMessage oldest = tableData.front().message;
    const Response<HistoryPage> page =
        co_await im.GetHistory(conversationId, oldest.seq, oldest.clientMsgID, pageSize);
    isLoading = false;
    if (!page) co_return;
    AddPage(page.data, false);
}

void ChatList::Add(const ChatMessage& message) {
    const float toEnd = rectScroll.Range() - rectScroll.Offset();
    const std::size_t before = tableData.size();
    if (message.groupID.empty())  // in private chats, all messages show the sender's current photo
        for (ChatRow& row : tableData)
            if (row.message.sendID == message.sendID)
                row.message.senderFaceUrl = message.senderFaceUrl;
    Put(message);
    PutUnsent();
    UpdateContents();
    const bool isReadingOlder = toEnd > rect.size.y;
    if (tableData.size() > before && !isReadingOlder) ScrollToEnd(true);
}

std::int64_t ChatList::LastSeq() const {
    if (!tableData.empty()) return tableData.back().message.seq;
    return isLoaded ? 0 : ImClient::seqUnknown;
}

// Returns the newest message by others, not the newest of all: one that others sent just before the
// player's own last message may still be on its way. If all loaded messages are the player's own,
// those of others are further up.
std::int64_t ChatList::LastReadSeq() const {
    const auto isByOther = [this](const ChatRow& row) { return !IsMine(app, row.message); };
    const auto newest = std::ranges::find_if(tableData | std::views::reverse, isByOther);
    if (!isLoaded) return 0;
    return newest != tableData.rend() ? newest->message.seq : oldestSeq;
}

void ChatList::ShowUnsent() {
    PutUnsent();
    UpdateContents();
}

void ChatList::ScrollToEnd(bool isAnimated) {
    if (rectScroll.Range() <= 0) return;
    if (isAnimated) return rectScroll.Glide(rectScroll.Range());
    rectScroll.SetOffset(rectScroll.Range());
    ScrollToBottomWithoutAnim();
}

void ChatList::ResizeForKeyboard(float before, float after) {
    const bool isRising = after > before;
    isKeyboardMoving = true;
    willListenScrollPosChanged = false;
    rectScroll.velocity = 0;
    TableViewResize(before, after);
    if (isRising) ScrollToEnd(true);
    app.loop.Delay(*this, isRising ? 0.35 : 0.15, [this, move = ++keyboardMoves] {
        if (move != keyboardMoves) return;
        preScrollPos = rectScroll.Normalised();
        willListenScrollPosChanged = true;
        isKeyboardMoving = false;
    });
}
