#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Both sides come to the same id. The players' ids are ordered as texts: 7 and 10 make si_10_7.
std::string GenConversationIDForSingle(std::int32_t sendID, std::int32_t recvID);
std::string GetGroupConversationId(std::string_view groupId);

struct ChatMessage;
std::string GetConversationId(const ChatMessage& message);

std::int32_t ParseId(std::string_view id);  // 0 for what is no id of a player or a guild
