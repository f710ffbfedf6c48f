#pragma once
#include <fcntl.h>

#include <random>

#include "engine/net/DatagramSocket.h"
#include "tests/http/ServerProcess.h"

// Reaches the host of a battle in the same way as a browser whose network blocks UDP: over a
// WebSocket to the game server.
class BrowserWebSocket final : public Net::DatagramSocket {
public:
    BrowserWebSocket(std::uint16_t port, const std::string& query, bool isEncrypted = false,
                     const std::string& path = "/battle/relay")
        : connection(port) {
        if (isEncrypted) connection.Encrypt();
        fcntl(connection.socket, F_SETFL, O_NONBLOCK);
        connection.SendBytes("GET " + path + "?" + query +
                             " HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n"
                             "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n");
    }

    void Send(const Net::Address&, Net::ByteView datagram) override {
        if (response.ends_with(headerEnd)) SendFrame(0x82, datagram);
    }

    void SendFrame(int header, Net::ByteView payload) {
        const std::string mask = "mask";
        std::string frame{char(header), char(0x80 | 126), char(payload.size() >> 8),
                          char(payload.size())};
        frame += mask;
        for (std::size_t i = 0; i < payload.size(); ++i)
            frame += char(int(payload[i]) ^ mask[i % 4]);
        connection.SendBytes(frame);
    }

    bool Receive(Net::Address&, Net::Bytes& datagram) override {
        received += connection.Receive();
        if (!response.ends_with(headerEnd)) {
            const std::size_t end = received.find(headerEnd);
            if (end == received.npos) return false;
            response = received.substr(0, end + headerEnd.size());
            received.erase(0, response.size());
        }
        if (received.size() < 4) return false;
        const auto byte = [this](std::size_t i) { return std::size_t(std::uint8_t(received[i])); };
        const bool isLong = byte(1) == 126;
        const std::size_t start = isLong ? 4 : 2, size = isLong ? byte(2) << 8 | byte(3) : byte(1);
        if (received.size() < start + size) return false;
        const auto bytes = std::as_bytes(std::span(received).subspan(start, size));
        datagram.assign(bytes.begin(), bytes.end());
        received.erase(0, start + size);
        return true;
    }

    // Returns whether the server has closed the connection.
    bool IsClosed() {
        connection.Receive();
        char byte;
        return recv(connection.socket, &byte, 1, MSG_PEEK) == 0;
    }

    std::string response;  // the server's response to the request for a WebSocket
    Connection connection;

private:
    static constexpr std::string_view headerEnd = "\r\n\r\n";
    std::string received;
};
