#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/net/Wire.h"

// The server's side of a WebSocket (RFC 6455) for binary messages, without the network. Browsers
// must send `maxMessageBytes` at most.
class WebSocket {
public:
    static constexpr std::size_t maxMessageBytes = 1500;

    // Returns the response that opens the connection. `key` is the browser's header
    // `Sec-WebSocket-Key`.
    static std::string FormatHandshake(std::string_view key);

    // Reads bytes from the browser. Appends complete messages to `messages`, and replies to
    // `output`. Returns false if the connection must be closed: the browser wants that, or has
    // violated the protocol.
    bool Read(Net::ByteView received, std::vector<Net::Bytes>& messages, Net::Bytes& output);
    static void PutMessage(Net::Bytes& output, Net::ByteView message);

private:
    bool ReadFrame(int header, Net::ByteView payload, std::vector<Net::Bytes>& messages,
                   Net::Bytes& output);

    Net::Bytes unreadBytes;  // the beginning of a frame
    // The first frames of a message that consists of several ones.
    std::optional<Net::Bytes> incompleteMessage;
};
