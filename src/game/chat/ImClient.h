#pragma once
#include <limits>
#include <list>

#include "game/account/Api.h"
#include "game/account/requests/ChatRequests.h"
#include "game/account/requests/NoticeRequests.h"

// Connects the signed-in player to the chat: logs in and out together with the player, and keeps
// one long-polling request for notices open.
class ImClient final : public WeakRefTarget {
public:
    explicit ImClient(App& app);

    enum class IMStatus { NONE, LOADING, SUCCESS };
    Property<IMStatus> hasLoginChat;  // state of the sign-in to the chat
    bool HasLogin() const { return hasLoginChat.Get() == IMStatus::SUCCESS; }

    // Notices from the game server to the player, about the chat or anything else. When the client
    // connects or reconnects, it emits `accountChanged` itself, because it may have missed notices.
    Event<const Notice&> noticeReceived;
    // Whether the player is using another app. Their phones then show notifications of new
    // messages.
    bool isHidden = false;
    Event<> signedInElsewhere;
    Event<> accountDeleted;  // the game server has deleted the player's account on their request

    // When messages arrive from the game server, the first three events are emitted in this order.
    // Changes that the player has requested, such as a deleted conversation, are also reported
    // here. Messages by the player are not in `messagesReceived`. `messageSent` only reports those
    // that this phone has sent.
    Event<const std::vector<Conversation>&> conversationsChanged;
    Property<std::int32_t> unreadCount;  // in all conversations
    Event<const std::vector<ChatMessage>&> messagesReceived;
    Event<const ChatMessage&> messageSent;
    Event<const ChatMessage&> messageFailed;

    // Either `toUserId` or `groupId` must be empty.
    ChatMessage CreateMessage(std::string_view toUserId, std::string_view groupId) const;

    // The game server checks the text first. Messages are sent in the order of the calls. A failed
    // message can be sent again unchanged: it is delivered only once.
    Task<Response<ChatMessage>> SendMessage(ChatMessage message);
    bool IsSendingMessages() const { return !unsentMessageIds.empty(); }

    // `seq` of an unsent message whose place in the conversation is not known yet.
    static constexpr auto unknownSequenceNumber = std::numeric_limits<std::int64_t>::max();
    // Sends a message that the player has written. If that fails, shows a toast with the reason.
    // The message's `seq` must be that of the message above it, 0 at the top.
    void QueueMessage(ChatMessage message);
    std::vector<ChatMessage> GetUnsent(std::string_view conversationId) const;
    // If the host app sends the messages itself, it reports here whether that has succeeded.
    void MarkMessageSent(const ChatMessage& message);
    void MarkMessageFailed(const ChatMessage& message);

    Task<Response<Conversations>> GetConversations(const ConversationsRequest& page);
    Task<Response<HistoryPage>> GetHistory(std::string conversationId, std::int64_t lastMinSeq,
                                           std::string startClientMsgId, std::int32_t count);
    // Marks all messages up to `seq` as read.
    void SetConversationAsRead(const std::string& conversationId, std::int64_t seq);
    Task<Response<Conversation>> DeleteConversation(std::string conversationId);

private:
    Task<> StartChatOnSignIn();
    Task<> RunChatSession();
    Task<bool> SignInToChatOnce(RequestId requestId);
    Task<> PollNotices();
    Task<> ReconnectToChat();
    Task<Response<ChatNews>> SyncChat();

    // A message from QueueMessage whose delivery has not been confirmed.
    struct OutboxEntry {
        enum class State {
            Sending,
            Failed,
            Unconfirmed,  // the request timed out: the message may have arrived
        };
        ChatMessage message;
        State state = State::Sending;
        // Whether this message is removed when the deletion of its conversation is confirmed. This
        // is true if sending had already failed or timed out when the player requested the
        // deletion.
        bool isRemovedWithConversation = false;
    };
    std::vector<OutboxEntry>::iterator FindInOutbox(const ChatMessage& message);
    void RemoveFromOutbox(const ChatMessage& delivered);
    Task<> SendQueuedMessage(ChatMessage message);
    Task<Response<ChatMessage>> SendMessageInOrder(ChatMessage message);
    Task<Response<>> CheckMessageContent(const ChatMessage& message);
    Task<> ResolveUnconfirmedMessages(std::string conversationId);
    // Marks a message as delivered if its request had timed out or failed.
    void ConfirmDelivery(const ChatMessage& message);
    void OnMessageDelivered(const ChatMessage& message);

    Task<Response<Conversation>> RequestConversationDeletion(std::string conversationId);
    void RemoveMessagesOfDeletedConversations(const std::vector<Conversation>& changes);

    App& app;
    const Data& data;
    Api& api;
    Api pollingApi;     // sends the requests for notices, which need a longer timeout
    std::string token;  // identifies this sign-in to the chat
    std::int64_t lastNoticeNumber = 0;
    std::int64_t lastChatChangeNumber = 0;
    std::list<std::string> unsentMessageIds;  // in sending order: one is sent at a time
    std::vector<OutboxEntry> outbox;          // of all players who signed in since the app started
};
