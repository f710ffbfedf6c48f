#pragma once
#include "game/chat/view/ChatList.h"

bool IsMine(App& app, const ChatMessage& message);
// Whether the sender's name is shown above the bubble: for other players in a guild's chat.
bool ShowsSenderName(App& app, const ChatMessage& message);

// A row of a chat: the player's own message on the right, another player's on the left, or a guild
// event in the middle. A long press on a bubble copies its text.
class ChatBubble : public TableViewCell<ChatRow> {
public:
    ChatBubble(Object& object, ChatList& list);
    void UpdateContent(const ChatRow& row) override;
    void Update() override;

private:
    void ShowSystemMessage();
    void ShowMessageContent(bool isMine);
    float GetBubbleTop() const;
    void ArrangeBubble(bool isMine, glm::vec2 textSize);
    void ShowSendingState();
    void ShowInvitation(bool isMine);
    void StartLongPress();
    void CancelLongPress();

    const UiKit& ui;
    ChatList& list;
    ChatMessage message;
    Image& photo;
    Label& senderName;
    Image& bubble;
    Label& content;
    Label& time;
    Image& sendingStateIcon;
    Rect& button;  // accepts an invitation; also shows the text of a system message
    Label& buttonText;
    Loop::TweenId longPressTimer = 0;
    // Whether a long press has copied the text. The click that follows is then ignored.
    bool hasCopiedText = false;
};
