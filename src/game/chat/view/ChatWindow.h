#pragma once
#include "game/account/requests/ChatRequests.h"
#include "game/chat/view/ChatList.h"
#include "game/ui/view/MessageInputField.h"
#include "game/ui/view/Screen.h"

// A talk with another player, or with the own guild.
struct PlatformMessage;

class ChatWindow : public Screen {
public:
    explicit ChatWindow(Object& object);
    void Start() override;
    void Update() override;
    void OnDestroy() override;

    // To be set before Show. One of the first two is empty.
    std::string toUserId, groupId, name;

private:
    void AddTitle();
    void AddInput();
    void Listen();
    void HandleHostMessage(const PlatformMessage& message);
    Task<> LoadHistory();
    void GiveUp();
    void SendReadReceipt();
    void Submit(const std::string& text);
    void Write(ChatMessage message);
    void Join(const ChatMessage& message);
    void HideKeyboards();
    void ResizeForKeyboard(float height);
    void ShowActions();

    ImClient& im;
    std::string conversationId;
    ChatList& list;
    MessageInputField* input = nullptr;
    std::optional<ChatMessage> retryMessage;  // one that may have failed, to be sent once more
    std::int64_t readSeq = 0,
                 reportedSeq = 0;  // up to these messages: by the player, to the game server
    double nextReceiptAt = 0;
    float listHeight = 0, keyboardBefore = 0;
    Loop::TweenId heightDebounce = 0;
};

void OpenChat(App& app, std::int32_t userId, const std::string& nickname);
// These close all pages below first: profiles, guild pages and their chats lead to each other, and
// would pile up.
void SwitchToChat(App& app, std::int32_t userId, const std::string& nickname);
void OpenGuildChat(App& app, std::int32_t guildId, const std::string& name);
