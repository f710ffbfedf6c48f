#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/chat/ConversationList.h"
#include "game/ui/view/UiKit.h"

class ConversationRow;

// The page of messages at home: the ways to the player's friends, the own guild's talk, and those
// with other players.
class Messages : public TableView<Conversation> {
public:
    explicit Messages(Object& object);

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;
    void AddEmpty();
    void Refresh();
    void LoadMoreIfNeeded();

    UiKit& ui;
    ConversationList conversations;
    Image& frame;  // behind the rows
    Rect& guildHolder;
    ConversationRow& guildRow;
    Rect &emptyHolder, &waiting;
};
