#pragma once
#include <limits>

#include "engine/records/Enum.h"
#include "game/account/requests/EmptyRequest.h"

// What players write to each other. In the chat the ids of players and guilds are decimal texts.

// What a message is: one of these, or a note in its place, most of them from its guild.
namespace ContentType {
constexpr std::int32_t text = 101, custom = 110;
constexpr std::int32_t groupCreated = 1501, groupInfoSet = 1502, memberQuit = 1504,
                       ownerTransferred = 1507, memberKicked = 1508, memberEntered = 1510,
                       groupDismissed = 1511, groupAnnouncementSet = 1519, groupNameSet = 1520;
constexpr std::int32_t revoked = 2101;
}  // namespace ContentType

ENUM(SessionType, Single = 1, Group = 3)
ENUM(MessageStatus, Sending = 1, Sent, Failed)

struct TextElem {
    std::string content;
    RECORD(TextElem, content)
    bool operator==(const TextElem&) const = default;
};

struct CustomElem {
    std::string data, description, extension;
    RECORD(CustomElem, data, description, extension)
    bool operator==(const CustomElem&) const = default;
};

struct ChatMessage {
    std::string clientMsgID;  // given by whoever writes it; the same text sent again has the same
    std::string serverMsgID;
    std::int64_t createTime = 0, sendTime = 0;  // milliseconds since 1970
    SessionType sessionType = SessionType::Single;
    std::string sendID, recvID;
    std::int32_t contentType = ContentType::text;
    std::string senderNickname, senderFaceUrl;
    std::string groupID;   // empty between two players
    std::int64_t seq = 0;  // its place in the conversation, from 1 on
    MessageStatus status = MessageStatus::Sending;
    std::string ex;
    std::optional<TextElem> textElem;
    std::optional<CustomElem> customElem;
    RECORD(ChatMessage, clientMsgID, serverMsgID, createTime, sendTime, sessionType, sendID, recvID,
           contentType, senderNickname, senderFaceUrl, groupID, seq, status, ex, textElem,
           customElem)
    bool operator==(const ChatMessage&) const = default;
};

// A conversation as one of its players sees it.
struct Conversation {
    std::string conversationID;
    SessionType conversationType = SessionType::Single;
    std::string userID, groupID;  // the other player, or the guild
    std::string showName, faceURL;
    std::int32_t unreadCount = 0;
    std::string latestMsg;  // a ChatMessage as JSON, or empty
    std::int64_t latestMsgSendTime = 0;
    bool isPinned = false;
    std::int64_t moved = 0;  // the change that has brought it to the top; host apps do not say
    bool isDeleted = false;  // by that change; nothing else is told of it then
    RECORD(Conversation, conversationID, conversationType, userID, groupID, showName, faceURL,
           unreadCount, latestMsg, latestMsgSendTime, isPinned, moved, isDeleted)
    bool operator==(const Conversation&) const = default;
};

// Signs this phone in to the chat, and out the one before.
struct ChatToken {
    std::string token;
    RECORD(ChatToken, token)
};

struct LoginChatRequest {
    static constexpr std::string_view path = "/api/im/login";
    using Data = ChatToken;
    std::int32_t platform = 0;
    RECORD(LoginChatRequest, platform)
};

// Answers with the message as it is kept. Who hears no answer sends the same again, and it is kept
// once.
struct SendChatMessageRequest {
    static constexpr std::string_view path = "/im/send";
    using Data = ChatMessage;
    ChatMessage message;
    RECORD(SendChatMessageRequest, message)
};

// What has happened since `last` of the answer before: messages, and how the conversations stand
// that have changed. The player's own are among them: a phone may have given one up.
struct ChatNews {
    std::int64_t last = 0;
    bool hasMore = false;
    std::int32_t unread = 0;  // in all conversations
    std::vector<Conversation> conversations;
    std::vector<ChatMessage> messages;  // in their order
    RECORD(ChatNews, last, hasMore, unread, conversations, messages)
};

struct ChatNewsRequest {
    static constexpr std::string_view path = "/im/news";
    using Data = ChatNews;
    std::int64_t since = -1;  // below 0: only where things stand now
    RECORD(ChatNewsRequest, since)
};

struct Conversations {
    // The guild's first, then pinned ones, and of each kind the one that came to the top last.
    std::vector<Conversation> conversations;
    RECORD(Conversations, conversations)
};

// The guild's, and the next ones below a place in that order. Counted from the top, one would be
// missed whenever another above it goes.
struct ConversationsRequest {
    static constexpr std::string_view path = "/im/conversations";
    using Data = Conversations;
    std::int32_t count = 10;
    bool isPinned = true;
    std::int64_t moved = std::numeric_limits<std::int64_t>::max();
    RECORD(ConversationsRequest, count, isPinned, moved)
};

struct ReadConversationRequest {
    static constexpr std::string_view path = "/im/conversation/read";
    using Data = Nothing;
    std::string conversationID;
    std::int64_t hasReadSeq = 0;  // of the last message that the player has seen; 0 for all
    RECORD(ReadConversationRequest, conversationID, hasReadSeq)
};

// For the player who asks; the others keep theirs. Answers as the news do.
struct DeleteConversationRequest {
    static constexpr std::string_view path = "/im/conversation/delete";
    using Data = Conversation;
    std::string conversationID;
    RECORD(DeleteConversationRequest, conversationID)
};

struct HistoryPage {
    std::vector<ChatMessage> messageList;  // the oldest first
    std::int64_t lastMinSeq = 0;
    bool isEnd = false;
    RECORD(HistoryPage, messageList, lastMinSeq, isEnd)
};

// The messages just before the one that is named, by its own id or else by its place. Without
// either, the newest.
struct HistoryRequest {
    static constexpr std::string_view path = "/im/history";
    using Data = HistoryPage;
    std::string conversationID;
    std::int64_t lastMinSeq = 0;
    std::string startClientMsgID;
    std::int32_t count = 10;
    RECORD(HistoryRequest, conversationID, lastMinSeq, startClientMsgID, count)
};
