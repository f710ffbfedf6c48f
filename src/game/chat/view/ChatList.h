#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/account/requests/ChatRequests.h"
#include "game/ui/view/UiKit.h"

class ImClient;

struct ChatRow {
    ChatMessage message;
    glm::vec2 textSize;  // in pixels
};

// The messages of a conversation, the newest at the bottom. Scrolling up loads older ones.
class ChatList : public TableView<ChatRow> {
public:
    explicit ChatList(Object& object);
    void Update() override;

    std::string conversationId;
    Task<bool> LoadNewestMessages();  // returns false if that fails
    // Adds a page of messages: the newest page if `isFirst` is true, otherwise an older one.
    void AddMessagePage(const HistoryPage& page, bool isFirst);
    void AddMessage(const ChatMessage& message);  // only for delivered messages
    void ShowUnsentMessages();
    // Returns the sequence number that a new message gets at first, so that it is shown below the
    // last message.
    std::int64_t GetNewestSequenceNumber() const;
    std::int64_t GetNewestReceivedSequenceNumber() const;  // of others' messages

    // Call this after changing the list's height because of the keyboard. The parameters are the
    // keyboard's heights.
    void ResizeForKeyboard(float oldHeight, float newHeight);
    void ScrollToEnd(bool isAnimated);

    Event<> messageListTouched;  // tapped or dragged: the keyboard can be closed
    Event<const ChatMessage&> resendRequested, joinTeamRequested;
    Event<std::int32_t> profileRequested;  // emits the id of the player

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;
    ChatRow MakeChatRow(const ChatMessage& message);
    void InsertMessage(const ChatMessage& message);
    void UpdateUnsentMessages();
    Task<> LoadOlderMessages();
    void LoadOlderMessagesIfNeeded();

    UiKit& ui;
    ImClient& im;
    Label& textMeasuringLabel;
    Rect& emptyChatGreeting;
    Rect& loadingPlaceholder;
    // `seq` of the oldest loaded message; 0 if all messages are loaded, or none yet.
    std::int64_t oldestSequenceNumber = 0;
    bool hasLoadedHistory = false;  // the newest page is loaded
    bool isLoading = false, hasOlderMessages = false, isKeyboardMoving = false;
    std::string lastUpdateDate;
    int keyboardMoveCount = 0;  // tells a delayed call whether the keyboard has moved again
};
