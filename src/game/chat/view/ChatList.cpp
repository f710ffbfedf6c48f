#include "game/chat/view/ChatList.h"

#include "engine/screen/canvas/Canvas.h"
#include "game/chat/ImClient.h"
#include "game/chat/MessageTexts.h"
#include "game/chat/view/ChatBubble.h"

static constexpr int pageSize = 20;

ChatList::ChatList(Object& object)
    : TableView(object),
      ui(app.Get<UiKit>()),
      im(app.Get<ImClient>()),
      ruler(rect.AddChild("ruler").Add<Label>("", ui.Font(15))),
      greeting(rect.AddChild("greeting")) {
    greeting.Place(43, 3, 2, 20)
        .Add<Label>("还没有聊过，打个招呼吧！", ui.Font(13, UiKit::faded, Align::Centre));
    greeting.takesTouch = false;
    greeting.Show(false);
    ruler.rect.Show(false);
    ruler.markup = false;
    padding = {ui.Dp(2), ui.Dp(1)};
    rectScroll.changed.Listen(*this, [this](float) { LookForMore(); });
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
    if (IsNote(row.message)) return ui.Dp(8);
    return row.size.y + ui.Dp(HasSenderName(app, row.message) ? 9.5f : 6);
}

Task<bool> ChatList::LoadNewest() {
    isLoading = true;
    Task<Outcome<HistoryPage>> asked = im.GetHistory(conversationId, 0, "", pageSize);
    const Outcome<HistoryPage> page = co_await asked;
    isLoading = false;
    if (page) Take(page.data, true);
    co_return bool(page);
}

void ChatList::Take(const HistoryPage& page, bool isFirst) {
    isFirst ? TakeNewest(page) : TakeOlder(page);
    willLoad = !page.isEnd;
    greeting.Show(tableData.empty());
}

void ChatList::TakeNewest(const HistoryPage& page) {
    im.SetConversationAsRead(conversationId);
    // What was written or came meanwhile stays below, and nothing stands twice.
    const std::vector<ChatRow> later = std::exchange(tableData, {});
    for (const ChatMessage& message : page.messageList) tableData.push_back(Measure(message));
    for (const ChatRow& row : later)
        if (std::ranges::none_of(page.messageList, [&](const ChatMessage& message) {
                return IsSame(message, row.message);
            }))
            tableData.push_back(row);
    UpdateContents();
    ScrollToEnd(false);
}

void ChatList::LookForMore() {
    if (isKeyboardMoving) return;
    if (app.Get<Canvas>().fingers.IsDragging(DragWay::Vertical)) touched.Emit();
    if (!willLoad || isLoading || tableData.empty()) return;
    if (rectScroll.Range() <= 0 || rectScroll.Offset() > rect.size.y) return;
    isLoading = true;
    app.loop.Run(*this, LoadOlder());
}

Task<> ChatList::LoadOlder() {
    const ChatMessage oldest = tableData.front().message;
    Task<Outcome<HistoryPage>> asked =
        im.GetHistory(conversationId, oldest.seq, oldest.clientMsgID, pageSize);
    const Outcome<HistoryPage> page = co_await asked;
    isLoading = false;
    if (!page) co_return;
    Take(page.data, false);
}

void ChatList::TakeOlder(const HistoryPage& page) {
    std::vector<ChatRow> rows;
    for (const ChatMessage& message : page.messageList) rows.push_back(Measure(message));
    tableData.insert(tableData.begin(), rows.begin(), rows.end());
    if (!rows.empty()) AddCellTop(int(rows.size()));
}

void ChatList::Add(const ChatMessage& message) {
    greeting.Show(false);
    if (!message.clientMsgID.empty() && Has(message)) {
        if (message.status != MessageStatus::Sending) return Refresh(message);
        std::erase_if(tableData, [&](const ChatRow& row) {  // sent once more: it comes last
            return IsSame(row.message, message);
        });
    }
    const float toEnd = rectScroll.Range() - rectScroll.Offset();
    tableData.push_back(Measure(message));
    UpdateContents();
    if (toEnd <= rect.size.y) ScrollToEnd(true);  // else the reader is looking at something older
}

bool ChatList::Has(const ChatMessage& message) const {
    return std::ranges::any_of(tableData,
                               [&](const ChatRow& row) { return IsSame(row.message, message); });
}

void ChatList::Refresh(const ChatMessage& message) {
    const auto row = std::ranges::find_if(
        tableData, [&](const ChatRow& row) { return IsSame(row.message, message); });
    if (row == tableData.end()) return;
    *row = Measure(message);
    UpdateOneCell(int(row - tableData.begin()));
}

void ChatList::ScrollToEnd(bool isAnimated) {
    if (rectScroll.Range() <= 0) return;
    if (isAnimated) return rectScroll.Glide(rectScroll.Range());
    rectScroll.SetOffset(rectScroll.Range());
    ScrollToBottomWithoutAnim();
}

void ChatList::FollowKeyboard(float before, float after) {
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
