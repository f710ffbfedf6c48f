#pragma once
#include "game/account/Api.h"
#include "game/account/requests/ChatRequests.h"
#include "game/account/requests/NoticeRequests.h"

// The signed-in player's way to the chat. It signs in with them and out with them, and one request
// always waits at the game server for what happens next. It knows nothing of screens.
class ImClient final : public Tracked {
public:
    explicit ImClient(App& app);

    enum class IMStatus { NONE, LOADING, SUCCESS };
    Property<IMStatus> hasLoginChat;
    bool HasLogin() const { return hasLoginChat.Get() == IMStatus::SUCCESS; }

    // What the game server tells the player, be it about the chat or not.
    Event<const Notice&> heard;
    Event<> signedInElsewhere;

    // In this order for each message that comes. The player's own changes are heard too, their own
    // messages are not.
    Event<const std::vector<Conversation>&> conversationsChanged;
    Property<std::int32_t> unread;  // messages in all conversations
    Event<const std::vector<ChatMessage>&> newMessages;
    Event<const ChatMessage&> sent;    // one of the player's own
    Event<const ChatMessage&> failed;  // one that they have written
    Event<const std::string&> conversationDeleted;

    // As it stands until it is sent. One of the two receivers is empty.
    ChatMessage CreateMessage(std::string_view toUserId, std::string_view groupId) const;

    // The game server looks at the text first. Messages go in the order in which they are given;
    // one that failed may be sent again as it is, and arrives once.
    Task<Outcome<ChatMessage>> SendMessage(ChatMessage message);

    // The same for what the player has written: they are told why it failed, wherever they are
    // then. Until it has arrived it stands among the unsent, on its way or failed.
    void Write(ChatMessage message);
    std::vector<ChatMessage> UnsentIn(std::string_view conversationId) const;

    Task<Outcome<Conversations>> GetConversations(std::int32_t offset, std::int32_t count);
    Task<Outcome<HistoryPage>> GetHistory(std::string conversationId, std::int64_t lastMinSeq,
                                          std::string startClientMsgId, std::int32_t count);
    void SetConversationAsRead(const std::string& conversationId);
    Task<Outcome<>> DeleteConversation(std::string conversationId);

private:
    std::int32_t Player() const { return data.me ? data.me->userId : 0; }
    Task<> Follow();
    Task<> StaySignedIn();
    Task<bool> LoginOnce();
    Task<> Listen();
    Task<> ComeBack();
    Task<Outcome<ChatNews>> CatchUp();
    Task<Outcome<ChatMessage>> Deliver(ChatMessage message);
    Task<> DeliverWritten(ChatMessage message);
    Task<> LookForFailed(std::string conversationId);
    void Arrive(const ChatMessage& message);
    Task<Outcome<>> Delete(std::string conversationId);
    Task<Outcome<>> Vet(const ChatMessage& message);

    App& app;
    const Data& data;
    Api& api;
    Api waiting;  // with more time for an answer
    std::string token;
    std::int64_t lastHeard = 0, lastChange = 0;
    int lastTurn = 0, sending = 0;    // messages go one after another
    std::vector<ChatMessage> unsent;  // of whoever was signed in since the app began
};
