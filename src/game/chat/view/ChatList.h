#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/account/requests/ChatRequests.h"
#include "game/ui/view/UiKit.h"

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
    Task<bool> LoadNewest();                              // false: they are not to be had
    void AddPage(const HistoryPage& page, bool isFirst);  // else what lies before the oldest row
    void Add(const ChatMessage& message);                 // that is sent
    void ShowUnsent();                                    // as they are now
    std::int64_t LastSeq() const;                         // for what is written now
    std::int64_t LastReadSeq() const;                     // of others; 0 for none

    // The list's rectangle has changed with the keyboard, whose heights these are.
    void ResizeForKeyboard(float before, float after);
    void ScrollToEnd(bool isAnimated);

    // What a touch on a row asks of the window.
    Event<> touched;  // or dragged: whoever reads needs no keyboard
    Event<const ChatMessage&> retryRequested, joinRequested;
    Event<std::int32_t> profileRequested;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;
    ChatRow Measure(const ChatMessage& message);
    void Put(const ChatMessage& message);
    void PutUnsent();
    Task<> LoadOlder();
    void LoadOlderIfNeeded();

    UiKit& ui;
    ImClient& im;
    Label& ruler;                  // never seen; it measures texts
    Rect &greeting, &placeholder;  // in place of messages
    std::int64_t oldestSeq = 0;    // that has been loaded; 0 for all
    bool isLoaded = false;         // the newest page has come
    bool isLoading = false, willLoad = false, isKeyboardMoving = false;
    int keyboardMoves = 0;
};
