#pragma once
#include <algorithm>
#include <chrono>
#include <cstdint>
#include <map>
#include <string_view>

class GameServer;

// Writes a line to the log every few minutes, so that the server's owner can see whether all is
// well. It never contains anything that a client has sent. While nothing happens, there is no line.
class ActivityLog {
public:
    using Duration = std::chrono::steady_clock::duration;

    explicit ActivityLog(GameServer& server) : server(server) {}

    // `reason` and `path` must be constants of this program.
    void AddRefusedSignIn(std::string_view reason) { ++refusedSignIns[reason]; }
    void AddRequest(std::string_view path, Duration duration) {
        if (duration > slowestRequest.duration) slowestRequest = {path, duration};
    }
    void AddDiskWait(Duration duration) { longestDiskWait = std::max(longestDiskWait, duration); }
    void Update();  // call this every second

private:
    struct TimedRequest {
        std::string_view path{};
        Duration duration{};
    };

    GameServer& server;
    std::map<std::string_view, int> refusedSignIns;
    TimedRequest slowestRequest;
    Duration longestDiskWait{};
    std::int64_t loggedAt = 0;
};
