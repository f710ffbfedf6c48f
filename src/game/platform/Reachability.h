#pragma once
#include <string>

// Whether this device has a way into the net at all. Without more, as on a phone in flight mode.
class Reachability {
public:
    virtual ~Reachability() = default;
    virtual bool HasNetwork() const { return false; }
};

// On machines that can't tell by themselves: whether there is a way to the game server's address,
// though perhaps nobody answers there.
class ServerReachability : public Reachability {
public:
    explicit ServerReachability(std::string server) : server(std::move(server)) {}
    bool HasNetwork() const override;

private:
    const std::string server;  // http://name:port
};
