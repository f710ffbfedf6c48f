#pragma once
#include "game/chat/view/ChatList.h"

bool IsMine(App& app, const ChatMessage& message);
bool HasSenderName(App& app, const ChatMessage& message);  // above it: of others in a guild

// A row of a chat: the player's own message on the right, another's on the left, or a note of the
// guild in the middle. Held, it is copied.
class ChatBubble : public TableViewCell<ChatRow> {
public:
    ChatBubble(Object& object, ChatList& list);
    void UpdateContent(const ChatRow& row) override;
    void Update() override;

private:
    void ShowSystemMessage();
    void Fill(bool isMine);
    float Top() const;  // of the bubble
    void Place(bool isMine, glm::vec2 size);
    void ShowState();
    void ShowInvitation(bool isMine);
    void StartLongPress();
    void CancelLongPress();

    const UiKit& ui;
    ChatList& list;
    ChatMessage message;
    Image& head;
    Label& senderName;
    Image& bubble;
    Label& content;
    Label& time;
    Image& state;  // on its way, or failed
    Rect& button;
    Label& buttonText;
    Loop::TweenId longPress = 0;
    bool isCopied = false;  // the finger that still rests on it shall do nothing else
};
