#pragma once
#include <limits>
#include <list>

#include "game/account/Api.h"
#include "game/account/requests/ChatRequests.h"
#include "game/account/requests/NoticeRequests.h"

// The signed-in player's way to the chat. It signs in with them and out with them, and one request
// always waits at the game server for what happens next. It knows nothing of screens.
class ImClient final : public WeakRefTarget {
public:
    explicit ImClient(App& app);

    enum class IMStatus { NONE, LOADING, SUCCESS };
    Property<IMStatus> hasLoginChat;
    bool HasLogin() const { return hasLoginChat.Get() == IMStatus::SUCCESS; }

    // What the game server tells the player, be it about the chat or not.
    Event<const Notice&> noticeReceived;
    Event<> signedInElsewhere;

    // In this order for each message that comes. The player's own changes are heard too, their own
    // messages are not.
    Event<const std::vector<Conversation>&> conversationsChanged;
    Property<std::int32_t> unread;  // messages in all conversations
    Event<const std::vector<ChatMessage>&> newMessages;
    Event<const ChatMessage&> sent;    // one of the player's own
    Event<const ChatMessage&> failed;  // one that they have written

    // One of the two receivers is empty.
    ChatMessage CreateMessage(std::string_view toUserId, std::string_view groupId) const;

    // The game server looks at the text first. Messages go in the order in which they are given;
    // one that failed may be sent again as it is, and arrives once.
    Task<Response<ChatMessage>> SendMessage(ChatMessage message);
    bool IsSending() const { return !sendQueue.empty(); }

    // The same for what the player has written. They are told why it failed, wherever they are
    // then, and it stands among the unsent until it has arrived: with `seq` of the message above
    // it, 0 at the top, or `belowAll` until the newest messages are known.
    static constexpr auto seqUnknown = std::numeric_limits<std::int64_t>::max();
    void QueueMessage(ChatMessage message);
    std::vector<ChatMessage> GetUnsent(std::string_view conversationId) const;
    // For a host app that sends them itself.
    void MarkSent(const ChatMessage& message);
    void MarkFailed(const ChatMessage& message);

    Task<Response<Conversations>> GetConversations(const ConversationsRequest& page);
    Task<Response<HistoryPage>> GetHistory(std::string conversationId, std::int64_t lastMinSeq,
                                           std::string startClientMsgId, std::int32_t count);
    void SetConversationAsRead(const std::string& conversationId, std::int64_t seq);  // up to it
    Task<Response<Conversation>> DeleteConversation(std::string conversationId);

private:
    std::int32_t PlayerId() const { return data.me ? data.me->userId : 0; }
    Task<> TrackPlayer();
    Task<> RunSession();
    Task<bool> LoginOnce(RequestId number);
    Task<> PollNotices();
    Task<> Reconnect();
    Task<Response<ChatNews>> Sync();

    // The life of a text. The game server looks at it, while others before it may still be on their
    // way, and then gets it in its turn, again and again for as long as an answer may take. Once it
    // has arrived, it is among the messages, and its reader's phone rings. Until then it is here.
    struct OutboxEntry {
        enum class State {
            Sending,
            Failed,       // its writer may send it again
            Unconfirmed,  // nobody has answered in time: it may have arrived
        };
        ChatMessage text;
        State state = State::Sending;
        bool isDiscarded = false;  // it had failed before its conversation was deleted
    };
    std::vector<OutboxEntry>::iterator Find(const ChatMessage& text);
    void RemoveFromOutbox(const ChatMessage& arrived);
    Task<> SendQueued(ChatMessage text);
    Task<Response<ChatMessage>> SendInOrder(ChatMessage message);
    Task<Response<>> CheckContent(const ChatMessage& message);
    Task<> ResolveUnconfirmed(std::string conversationId);
    void ConfirmDelivery(const ChatMessage& message);  // as one that was given up
    void OnDelivered(const ChatMessage& message);

    Task<Response<Conversation>> Delete(std::string conversationId);
    void RemoveDiscarded(const std::vector<Conversation>& news);

    App& app;
    const Data& data;
    Api& api;
    Api pollingApi;  // for notices, with more time for an answer
    std::string token;
    std::int64_t lastHeard = 0, lastChange = 0;
    std::list<std::string> sendQueue;  // ids of messages: they are sent one after another
    std::vector<OutboxEntry> outbox;   // of whoever was signed in since the app began
};
