#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Returns the id of the private chat between two players. It is the same for both: their ids are
// sorted as text, so 7 and 10 give si_10_7.
std::string GenConversationIDForSingle(std::int32_t sendID, std::int32_t recvID);
std::string GetGroupConversationId(std::string_view groupId);

struct ChatMessage;
std::string GetConversationId(const ChatMessage& message);

// Returns 0 if the text is not a positive number.
std::int32_t ParsePlayerOrGuildId(std::string_view id);
