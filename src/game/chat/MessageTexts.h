#pragma once
#include "game/account/requests/ChatRequests.h"

// Ids are given by whoever writes: two players may have the same. Some host apps give none.
bool IsSame(const ChatMessage& one, const ChatMessage& other);
bool IsInvitation(const ChatMessage& message);     // to play together
bool IsSystemMessage(const ChatMessage& message);  // of the guild's life, written by nobody

// What is shown of a message: its text, or what stands for it.
std::string TextOf(const ChatMessage& message);

// What was said last, unless it cannot be read.
std::optional<ChatMessage> LatestOf(const Conversation& conversation);

// The line below a conversation's name.
std::string PreviewOf(const Conversation& conversation, std::int32_t me);

// What players are told when a message is refused.
std::string_view GetSendErrorText(std::string_view refusal);
