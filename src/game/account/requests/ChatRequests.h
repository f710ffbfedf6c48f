#pragma once
#include <limits>

#include "engine/records/Enum.h"
#include "game/account/requests/EmptyRequest.h"

// Requests of the chat. Unlike in most requests, the IDs of players and guilds are decimal texts.

// Types of chat messages. Players send `text` and `custom`, which is an invitation to a team. The
// others are system messages, most of them about a guild.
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

struct CustomElem {           // content of an invitation to a team
    std::string data;         // always "invite"
    std::string description;  // not a description, but the id of the invitation
    std::string extension;    // kind of battle to play, see TeamPlayMode
    RECORD(CustomElem, data, description, extension)
    bool operator==(const CustomElem&) const = default;
};

struct ChatMessage {
    std::string clientMsgID;  // unique in its conversation; a retry has the same ID
    std::string serverMsgID;  // number of the message among all changes in all chats
    std::int64_t createTime = 0, sendTime = 0;  // milliseconds since 1970
    SessionType sessionType = SessionType::Single;
    std::string sendID;  // user ID
    std::string recvID;  // user ID; empty in the chat of a guild
    std::int32_t contentType = ContentType::text;
    std::string senderNickname;
    std::string senderFaceUrl;  // name of the photo, not a URL
    std::string groupID;        // empty in private chats
    std::int64_t seq = 0;       // number of the message in its conversation, from 1
    MessageStatus status = MessageStatus::Sending;
    std::string ex;  // not used
    std::optional<TextElem> textElem;
    std::optional<CustomElem> customElem;
    RECORD(ChatMessage, clientMsgID, serverMsgID, createTime, sendTime, sessionType, sendID, recvID,
           contentType, senderNickname, senderFaceUrl, groupID, seq, status, ex, textElem,
           customElem)
    bool operator==(const ChatMessage&) const = default;
};

// A conversation as one of its participants sees it.
struct Conversation {
    std::string conversationID;
    SessionType conversationType = SessionType::Single;
    std::string userID, groupID;   // the other player, or the guild
    std::string showName;          // name of the other player or the guild
    std::string faceURL;           // photo of the other player or image of the guild
    std::int32_t unreadCount = 0;  // number of unread messages, including invitations
    std::string latestMsg;         // a ChatMessage as JSON, or empty
    std::int64_t latestMsgSendTime = 0;
    bool isPinned = false;
    // Sort key, see Conversations. 0 if the host app in which the game runs manages the chat, and
    // not the game server.
    std::int64_t moved = 0;
    bool isDeleted = false;  // if true, only `conversationID` and `moved` are set
    RECORD(Conversation, conversationID, conversationType, userID, groupID, showName, faceURL,
           unreadCount, latestMsg, latestMsgSendTime, isPinned, moved, isDeleted)
    bool operator==(const Conversation&) const = default;
};

struct ChatToken {
    std::string token;  // identifies the phone that is signed in to the chat
    RECORD(ChatToken, token)
};

// Signs this phone in to the chat. Any other phone of the player is signed out of the chat.
struct LoginChatRequest {
    static constexpr std::string_view path = "/api/im/login";
    using Data = ChatToken;
    std::int32_t platform = 0;  // ignored by the game server
    RECORD(LoginChatRequest, platform)
};

// Sends a message. The response contains it as it was stored. If there is no response, the client
// can send the message again with the same `clientMsgID`: it is stored only once.
struct SendChatMessageRequest {
    static constexpr std::string_view path = "/im/send";
    using Data = ChatMessage;
    ChatMessage message;
    RECORD(SendChatMessageRequest, message)
};

// Changes in the player's chats: new messages, and the current state of conversations that have
// changed. The player's own messages are included, because one may have arrived although its
// request has timed out.
struct ChatNews {
    // This response covers all changes up to this number, which is the next request's `since`. It
    // also grows when other players chat.
    std::int64_t last = 0;
    bool hasMore = false;     // whether there may be more changes to request
    std::int32_t unread = 0;  // in all conversations
    std::vector<Conversation> conversations;
    std::vector<ChatMessage> messages;  // oldest first
    RECORD(ChatNews, last, hasMore, unread, conversations, messages)
};

// Requests the changes in the player's chats after the number `since`. Below 0, the response
// contains only `last` and `unread`.
struct ChatNewsRequest {
    static constexpr std::string_view path = "/im/news";
    using Data = ChatNews;
    std::int64_t since = -1;
    RECORD(ChatNewsRequest, since)
};

struct Conversations {  // one page of the list of the player's conversations
    // The guild's conversation is first, then pinned ones, then all others. Within each of these
    // groups, the conversation that was moved to the top last is first.
    std::vector<Conversation> conversations;
    RECORD(Conversations, conversations)
};

// Requests a page of the player's conversations, in the order of Conversations. The default values
// of `isPinned` and `moved` request the first page. Each page also contains the guild's
// conversation, which counts towards `count`.
struct ConversationsRequest {
    static constexpr std::string_view path = "/im/conversations";
    using Data = Conversations;
    std::int32_t count = 10;
    bool isPinned = true;  // value of the last conversation on the previous page
    std::int64_t moved = std::numeric_limits<std::int64_t>::max();  // like `isPinned`
    RECORD(ConversationsRequest, count, isPinned, moved)
};

struct ReadConversationRequest {  // marks messages as read
    static constexpr std::string_view path = "/im/conversation/read";
    using Data = NoData;
    std::string conversationID;
    // `seq` of the last message that the player has read. 0 marks all messages as read.
    std::int64_t hasReadSeq = 0;
    RECORD(ReadConversationRequest, conversationID, hasReadSeq)
};

// Deletes a conversation for this player only. The response is a Conversation with `isDeleted`, as
// in ChatNews.
struct DeleteConversationRequest {
    static constexpr std::string_view path = "/im/conversation/delete";
    using Data = Conversation;
    std::string conversationID;
    RECORD(DeleteConversationRequest, conversationID)
};

struct HistoryPage {
    std::vector<ChatMessage> messageList;  // oldest first
    std::int64_t lastMinSeq = 0;           // `seq` of the oldest message on this page
    bool isEnd = false;
    RECORD(HistoryPage, messageList, lastMinSeq, isEnd)
};

// Requests earlier messages of a conversation: those just before a certain one, which is given by
// `startClientMsgID` or else by `lastMinSeq`. Without either, the newest messages.
struct HistoryRequest {
    static constexpr std::string_view path = "/im/history";
    using Data = HistoryPage;
    std::string conversationID;
    std::int64_t lastMinSeq = 0;
    std::string startClientMsgID;
    std::int32_t count = 10;
    RECORD(HistoryRequest, conversationID, lastMinSeq, startClientMsgID, count)
};
