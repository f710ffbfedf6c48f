#pragma once
#include <openssl/types.h>

#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <thread>
#include <vector>

#include "engine/net/DatagramSocket.h"

struct evhttp_connection;

// Exchanges the datagrams of a battle between players in browsers and the host of the battle.
// Browsers send them over a WebSocket if their network blocks UDP, and therefore WebRTC. This has a
// thread of its own: it must not delay requests, and slow requests must not delay battles.
class BattleRelay {
public:
    struct Player {
        std::int32_t userId = 0;
        // The host of the player's battle. The player cannot send datagrams to any other address.
        Net::Address host{};
    };
    // A connection that belongs to the HTTP server.
    struct Connection {
        evhttp_connection* owner = nullptr;
        int socket = -1;
        SSL* tls = nullptr;  // null if the connection is not encrypted
    };

    BattleRelay();
    ~BattleRelay();

    // Accepts a WebSocket. `key` is the header `Sec-WebSocket-Key`. Replaces the player's previous
    // connection. The caller must not use the connection until TakeClosedConnections returns it.
    void AddPlayer(const Player& player, const Connection& connection, std::string_view key);
    std::vector<evhttp_connection*> TakeClosedConnections();

    const int closedEventFd;  // becomes readable when a connection was closed

private:
    class PlayerConnection;
    struct Traffic {
        int bytes = 0, datagrams = 0;
    };

    void RunLoop(const std::stop_token& stop);
    void AddNewPlayers();
    void Watch(int descriptor, std::int32_t userId, bool isHost) const;

    const int epoll, wakeEventFd;
    std::mutex mutex;  // protects the next two
    std::vector<evhttp_connection*> closedConnections;
    std::vector<std::unique_ptr<PlayerConnection>> newPlayers;
    // Only used by the thread. The keys are user IDs.
    std::map<std::int32_t, std::unique_ptr<PlayerConnection>> players;
    // What each player has sent in this second, also over previous connections.
    std::map<std::int32_t, Traffic> trafficInSecond;
    std::jthread thread;
};
