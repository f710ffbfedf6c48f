#pragma once
#include "engine/screen/canvas/TableView.h"
#include "game/chat/ConversationList.h"
#include "game/ui/view/UiKit.h"

class ConversationRow;

// The messages tab of the home screen: the chat of the player's guild, private chats, and tiles
// that open the lists of friends and likes.
class Messages : public TableView<Conversation> {
public:
    explicit Messages(Object& object);
    void Update() override;

private:
    Cell& MakeCell(Object& object) override;
    float CellHeightAtIndex(int index) const override;
    void AddEmptyHint();
    void UpdateConversationRows();
    void LoadMoreConversationsIfNeeded();

    UiKit& ui;
    ConversationList conversations;
    Image& frame;
    Rect& guildHolder;
    ConversationRow& guildConversationRow;
    Rect& emptyHolder;
    Rect& loadingPlaceholder;
    std::string lastUpdateDate;
};
