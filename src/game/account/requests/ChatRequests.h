#pragma once
#include <limits>

#include "engine/records/Enum.h"
#include "game/account/requests/EmptyRequest.h"

// Requests of the chat. Unlike elsewhere, the IDs of players and guilds are decimal texts here.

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

struct TextElem {         // content of a text message
    std::string content;  // the text
    RECORD(TextElem, content)
    bool operator==(const TextElem&) const = default;
};

struct CustomElem {           // content of an invitation to a team
    std::string data;         // always "invite"
    std::string description;  // not a description, but the id of the invitation
    std::string extension;    // kind of battle to play, as a number: see TeamPlayMode
    RECORD(CustomElem, data, description, extension)
    bool operator==(const CustomElem&) const = default;
};

struct ChatMessage {
    std::string clientMsgID;  // chosen by the sender's client; a retry has the same ID
    std::string serverMsgID;  // chosen by the game server
    std::int64_t createTime = 0, sendTime = 0;      // milliseconds since 1970
    SessionType sessionType = SessionType::Single;  // private chat or chat of a guild
    std::string sendID;                             // user id of the sender
    std::string recvID;                             // user id of the receiver
    std::int32_t contentType = ContentType::text;   // a number from ContentType
    std::string senderNickname;
    std::string senderFaceUrl;  // photo of the sender
    std::string groupID;        // empty in private chats
    std::int64_t seq = 0;       // number of the message in its conversation, from 1
    MessageStatus status = MessageStatus::Sending;
    std::string ex;                        // any text; not used
    std::optional<TextElem> textElem;      // only in text messages
    std::optional<CustomElem> customElem;  // only in invitations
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
    std::int32_t unreadCount = 0;  // number of unread messages
    std::string latestMsg;         // a ChatMessage as JSON, or empty
    std::int64_t latestMsgSendTime = 0;
    bool isPinned = false;
    // 0 if the chat is not run by the game server, but by the host app in which the game runs.
    std::int64_t moved = 0;  // number of the last change that moved the conversation to the top
    // If this is true, only `conversationID` and `moved` are set.
    bool isDeleted = false;  // whether the player has deleted the conversation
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
    std::int32_t platform = 0;  // protocol constant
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

// Contains new messages, and the current state of all conversations that have changed. The player's
// own messages are included, because one may have arrived although its request has timed out.
struct ChatNews {  // all changes in the player's chats since the previous response
    // The next ChatNewsRequest sends this number as `since`, to receive only later changes.
    std::int64_t last = 0;    // number of the latest change in the player's chats
    bool hasMore = false;     // whether there are more changes to request
    std::int32_t unread = 0;  // number of unread messages in all conversations
    std::vector<Conversation> conversations;
    std::vector<ChatMessage> messages;  // oldest first
    RECORD(ChatNews, last, hasMore, unread, conversations, messages)
};

struct ChatNewsRequest {  // requests all changes in the player's chats after the number `since`
    static constexpr std::string_view path = "/im/news";
    using Data = ChatNews;
    // Below 0: the response contains only `last` and `unread`.
    std::int64_t since = -1;  // number of the last chat change that the client knows, not a time
    RECORD(ChatNewsRequest, since)
};

struct Conversations {  // one page of the list of the player's conversations
    // The guild's conversation is first, then pinned ones, then all others. Within each of these
    // groups, the conversation that was moved to the top last is first.
    std::vector<Conversation> conversations;
    RECORD(Conversations, conversations)
};

// Requests a page of the player's conversations, in the order of Conversations. `isPinned` and
// `moved` are those of the last conversation on the previous page; their default values request the
// first page. An offset would not work: if a conversation is deleted in the meantime, the next page
// would skip one. Each page also contains the guild's conversation, which counts towards `count`.
struct ConversationsRequest {
    static constexpr std::string_view path = "/im/conversations";
    using Data = Conversations;
    std::int32_t count = 10;  // maximum number of conversations
    bool isPinned = true;     // `isPinned` of the last conversation on the previous page
    // `moved` of the last conversation on the previous page; the default requests the first page
    std::int64_t moved = std::numeric_limits<std::int64_t>::max();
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

// Deletes a conversation for this player only. The response is the same Conversation that ChatNews
// contains after a deletion.
struct DeleteConversationRequest {
    static constexpr std::string_view path = "/im/conversation/delete";
    using Data = Conversation;
    std::string conversationID;
    RECORD(DeleteConversationRequest, conversationID)
};

struct HistoryPage {                       // earlier messages of a conversation
    std::vector<ChatMessage> messageList;  // oldest first
    std::int64_t lastMinSeq = 0;           // `seq` of the oldest message on this page
    bool isEnd = false;                    // there are no older messages
    RECORD(HistoryPage, messageList, lastMinSeq, isEnd)
};

// The messages just before a certain one, which is given by `startClientMsgID` or else by
// `lastMinSeq`. Without either, the newest messages.
struct HistoryRequest {  // requests earlier messages of a conversation
    static constexpr std::string_view path = "/im/history";
    using Data = HistoryPage;
    std::string conversationID;
    std::int64_t lastMinSeq = 0;   // `seq` of the oldest message that the client has
    std::string startClientMsgID;  // `clientMsgID` of the oldest message that the client has
    std::int32_t count = 10;       // maximum number of messages
    RECORD(HistoryRequest, conversationID, lastMinSeq, startClientMsgID, count)
};
