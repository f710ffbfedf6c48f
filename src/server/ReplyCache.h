#pragma once
#include <optional>

#include "server/Reply.h"

class GameServer;

inline constexpr Refusal alreadyDone{"DoneBefore", alreadyDoneCode};

// Identifies a request, so that it is executed only once. Clients number their requests, and repeat
// a request if no reply arrives. If a request has changed something, its reply is stored for an
// hour, and repeated requests with the same number get it again. `idempotent` endpoints are an
// exception.
struct RequestKey {
    std::int32_t player;
    std::int64_t number;  // the client's number for the request; 0 if it has none
};
std::optional<SerializedReply> FindCachedReply(GameServer& server, RequestKey requestKey);
void CacheReply(GameServer& server, RequestKey requestKey, std::string_view reply);
