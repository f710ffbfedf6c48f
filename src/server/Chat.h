#pragma once
#include <cstdint>
#include <string>
#include <string_view>

class Database;
class GameServer;
struct CustomElem;
struct PlayerRecord;

// Returns the error key if the player may not send this text to a friend or to their guild, or an
// empty text if they may.
std::string_view FindReasonToRejectMessage(GameServer& server, const PlayerRecord& sender,
                                           std::int32_t toUserId, std::string_view groupId,
                                           std::string_view text);

// Stores a team invitation as a message in the chat with the friend. If there is already a message
// with this ID, does nothing.
void SaveInviteMessage(GameServer& server, const PlayerRecord& sender, std::int32_t toUserId,
                       const CustomElem& invitation, const std::string& messageId);
void MarkInviteRead(GameServer& server, std::int32_t player, std::int32_t sender,
                    const std::string& inviteId);

// Posts a system message about a player in their guild's chat. `contentType` is one of the message
// types in ChatRequests.h, such as `memberQuit`.
void PostGuildSystemMessage(GameServer& server, std::int32_t guild, std::int32_t contentType,
                            const PlayerRecord& player);
void LeaveGuildChat(GameServer& server, std::int32_t guild, std::int32_t player);
void DeleteGuildChat(GameServer& server, std::int32_t guild);

// Sends a notification about the conversation to the player's phones, unless the player has read
// all messages. Further messages soon after a notification do not lead to another one.
void SendUnreadNotification(GameServer& server, std::int32_t player,
                            std::string_view conversationId);

std::int64_t GetLastChatChangeNumber(Database& database, std::int32_t player);

// Moves the conversation with the friend to the top of the player's starred ones, or to the top of
// the others. Call this after the player has starred or unstarred the friend.
void MoveConversationToTop(GameServer& server, std::int32_t player, std::int32_t friendId);

// Updates the player's name and photo in the conversation lists of everyone they have chatted with.
void UpdateNameAndPhotoInChats(GameServer& server, std::int32_t player);

// Deletes the private chats of a deleted account. All conversations disappear immediately, but each
// call deletes at most `maxMessages` messages. Returns false if there may be more.
bool DeletePrivateChats(GameServer& server, std::int32_t player, int maxMessages);
