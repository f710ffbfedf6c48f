#pragma once
#include <optional>

#include "engine/records/Json.h"
#include "engine/records/RecordError.h"
#include "game/start/Platform.h"

// Some host apps run the chat themselves, and tell of it in their own messages: each has the
// meaning of what the game server says elsewhere.
void FollowHostChat(App& app);  // which has its Platform and ImClient

// What such a message brings as JSON; nothing when it cannot be read.
template <class T>
std::optional<T> ReadHostJson(const std::string& json) try {
    return records::FromJson<T>(json);
} catch (const records::RecordError&) {
    return {};
}
