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

    // Set before Show. Either `toUserId` or `groupId` is empty.
    std::string toUserId;  // the other player; empty in a guild chat
    std::string groupId;   // the guild; empty in a chat between two players
    std::string name;      // name of the player or the guild

private:
    void AddTitle();
    void AddMessageInput();
    void SubscribeToEvents();
    void HandleHostAppMessage(const PlatformMessage& message);
    Task<> LoadChatHistory();
    void ShowHistoryLoadError();
    void SendReadReceipt();
    void Submit(const std::string& text);  // sends a text that the player has entered
    void QueueMessage(ChatMessage message);
    void AcceptInvitation(const ChatMessage& message);
    void HideKeyboards();
    void ResizeForKeyboard(float height);
    void ShowConversationMenu();

    ImClient& im;  // sends and receives chat messages
    std::string conversationId;
    ChatList& list;
    MessageInputField* input = nullptr;
    // The failed message that the player wants to send again.
    std::optional<ChatMessage> messageToRetry;
    std::int64_t lastReadSequenceNumber = 0;  // the last message that the player has read
    std::int64_t reportedSequenceNumber = 0;  // the last message reported to the server as read
    double nextReadReceiptAt = 0;
    float listHeight = 0, keyboardHeight = 0;
    Loop::TweenId keyboardHeightTimer = 0;  // waits until the keyboard has stopped moving
};
