#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/account/requests/ChatRequests.h"
#include "game/kit/view/UiKit.h"

class ImClient;

struct ChatRow {
    ChatMessage message;
    glm::vec2 size;  // of its text, in pixels
};

// The messages of a conversation, the newest at the foot. Older ones come as the reader goes up.
class ChatList : public TableView<ChatRow> {
public:
    explicit ChatList(Object& object);

    std::string conversationId;
    Task<bool> LoadNewest();                           // false: they are not to be had
    void Take(const HistoryPage& page, bool isFirst);  // else what lies before the oldest row
    void Add(const ChatMessage& message);
    void Refresh(const ChatMessage& message);  // the row with the same id shows it now

    // The list's rectangle has changed with the keyboard, whose heights these are.
    void FollowKeyboard(float before, float after);
    void ScrollToEnd(bool isAnimated);

    // What a touch on a row asks of the window.
    Event<> touched;  // or dragged: whoever reads needs no keyboard
    Event<const ChatMessage&> writeAgain, join;
    Event<std::int32_t> openHome;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;
    bool Has(const ChatMessage& message) const;
    ChatRow Measure(const ChatMessage& message);
    Task<> LoadOlder();
    void TakeNewest(const HistoryPage& page);
    void TakeOlder(const HistoryPage& page);
    void LookForMore();

    UiKit& ui;
    ImClient& im;
    Label& ruler;    // never seen; it measures texts
    Rect& greeting;  // in place of messages
    bool isLoading = false, willLoad = false, isKeyboardMoving = false;
    int keyboardMoves = 0;
};
