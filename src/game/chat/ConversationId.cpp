#include "game/chat/ConversationId.h"

#include "engine/core/Numbers.h"
#include "game/account/requests/ChatRequests.h"

std::string GenConversationIDForSingle(std::int32_t sendID, std::int32_t recvID) {
    std::string first = std::to_string(sendID), second = std::to_string(recvID);
    if (second < first) std::swap(first, second);
    return "si_" + first + "_" + second;
}

std::string GetGroupConversationId(std::string_view groupId) {
    return "sg_" + std::string(groupId);
}

std::string GetConversationId(const ChatMessage& message) {
    if (!message.groupID.empty()) return GetGroupConversationId(message.groupID);
    return GenConversationIDForSingle(ParsePlayerOrGuildId(message.sendID),
                                      ParsePlayerOrGuildId(message.recvID));
}

std::int32_t ParsePlayerOrGuildId(std::string_view id) {
    return std::max(ReadNumber<std::int32_t>(id).value_or(0), 0);
}
