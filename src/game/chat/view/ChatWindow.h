#pragma once
#include "game/account/requests/ChatRequests.h"
#include "game/chat/view/ChatList.h"
#include "game/ui/view/MessageInputField.h"
#include "game/ui/view/Screen.h"

struct PlatformMessage;

// A chat with another player, or with the player's guild.
class ChatWindow : public Screen {
public:
    explicit ChatWindow(Object& object);
    void Start() override;
    void Update() override;
    void OnDestroy() override;

    // Set before Show. Either `toUserId`, the other player, or `groupId`, the guild, is empty.
    std::string toUserId;
    std::string groupId;
    std::string name;  // of the other player or the guild

private:
    void AddTitle();
    void AddMessageInput();
    void SubscribeToEvents();
    void HandleHostAppMessage(const PlatformMessage& message);
    Task<> LoadChatHistory();
    void ShowHistoryLoadError();
    void SendReadReceipt();
    void Submit(const std::string& text);
    void QueueMessage(ChatMessage message);
    void AcceptInvitation(const ChatMessage& message);
    void HideKeyboards();
    void ResizeForKeyboard(float height);
    void ShowConversationMenu();

    ImClient& im;
    std::string conversationId;
    ChatList& list;
    MessageInputField* input = nullptr;
    std::optional<ChatMessage> messageToRetry;
    std::int64_t lastReadSequenceNumber = 0;
    std::int64_t reportedSequenceNumber = 0;  // the last message reported to the server as read
    double nextReadReceiptAt = 0;
    float listHeight = 0, keyboardHeight = 0;
    Loop::TweenId keyboardHeightTimer = 0;  // waits until the keyboard has stopped moving
};
