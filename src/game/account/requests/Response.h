#pragma once
#include <charconv>

#include "engine/records/Record.h"

// What the game server answers to every request. Code 200 is success; otherwise the message is a
// readable text or the key of the refusal. Only code 401 means that the token is not known any
// more.
//
// A request is a struct with the fields of its form in order. It names its `path` and, as `Data`,
// what the answer brings:
//
//     const ResponseClass<Users> found = ...;  // to a SearchUserRequest{.keyword = "星"}
//
// Numbers with a value of their own are versions of the protocol. Yes and no are sent as 1 and 0,
// lists of ids joined by "+", absent optionals not at all.
template <class T>
struct ResponseClass {
    std::int32_t code = 0;
    std::string message;
    std::optional<T> data;
    RECORD(ResponseClass, code, message, data)
};

// How many rows a page of a list has, and one of a board. A shorter page is the last.
inline constexpr std::size_t listPageSize = 10, leaderboardPageSize = 20;

// The data of answers that have none.
using Nothing = bool;

// Goes with what changes the player's account, behind the fields of its form: the same number is
// done once, however late and however often it arrives, and brings the same answer each time.
struct RequestId {
    std::int64_t deed = 0;  // 0 for none
    RECORD(RequestId, deed)

    // Each app that is begun has last digits of its own.
    static constexpr int sessionFactor = 1'000'000;
    bool IsLaterInSession(RequestId earlier) const {  // in the same app
        return deed > earlier.deed && (deed - earlier.deed) % sessionFactor == 0;
    }
};
inline constexpr std::int32_t alreadyDoneCode = 409;  // the code of the answer to all but the first

// One value whose meaning depends on the request: a link, a count, a time or a note.
struct BasicClass {
    std::string content;
    RECORD(BasicClass, content)

    std::optional<std::int64_t> Number() const {
        std::int64_t number = 0;
        const char* end = content.data() + content.size();
        const auto read = std::from_chars(content.data(), end, number);
        if (read.ec != std::errc() || read.ptr != end) return {};
        return number;
    }
};
