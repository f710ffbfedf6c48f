#pragma once
#include "game/account/requests/ChatRequests.h"

// Returns whether both are the same message. The sender must match, too, because phones choose the
// ids themselves. Always false for messages without an id.
bool IsSameMessage(const ChatMessage& one, const ChatMessage& other);
bool IsInvitation(const ChatMessage& message);
bool IsSystemMessage(const ChatMessage& message);  // not written by a player, such as a guild event

// Returns what the chat shows for a message: its text, or a description of it.
std::string GetMessageText(const ChatMessage& message);

// Returns the latest message, or nothing if there is none or it cannot be parsed.
std::optional<ChatMessage> GetLatestMessage(const Conversation& conversation);

// Returns the text below the conversation's name in the list of conversations.
std::string GetConversationPreview(const Conversation& conversation, std::int32_t myId);

// Returns what phones show when the conversation has new messages: who has written, but not what.
std::string GetNotificationText(const Conversation& conversation);

// Returns the text that players see when their chat message is refused. The one for "NoFriend" does
// not fit messages to a guild.
std::string_view GetSendErrorText(std::string_view refusal);
