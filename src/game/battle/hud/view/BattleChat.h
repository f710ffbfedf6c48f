#pragma once
#include "engine/screen/canvas/TouchLayer.h"
#include "game/ui/view/MessageInputField.h"

class Fighters;
class Player;

struct BattleMessage {
    bool isOwnMessage;
    std::string text;
    std::int64_t time;  // milliseconds since 1970
};

// The button that opens the chat with the companion during a battle. It stores the latest messages.
class BattleChat final : public Component {
public:
    explicit BattleChat(Object& object);
    void Update() override;

private:
    void ListenToChatMessages(const Player& player, bool isOwnMessage);

    Fighters& fighters;
    WeakRef<const Player> me, companion;
    std::vector<BattleMessage> messages;
};

// The chat panel of a battle, with the latest messages and a text field.
class MessageBattle final : public Component {
public:
    MessageBattle(Object& object, const std::vector<BattleMessage>& messages);
    void Start() override;

private:
    float AddMessage(const BattleMessage& message, float top);  // returns the top of the next one
    void HideAnim();                                            // closes the panel

    UiKit& ui;
    Rect& rect;
    MessageInputField& input;
    TouchLayer layer{app};
    bool isClosing = false;
};
