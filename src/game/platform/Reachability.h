#pragma once
#include <string>

// Tells whether this device is connected to a network. This base class always answers no, like a
// phone in flight mode.
class Reachability {
public:
    virtual ~Reachability() = default;
    virtual bool HasNetwork() const { return false; }
};

// For machines whose system does not report whether they are connected: checks whether there is a
// route to the game server's IP address or, if it has a name, to the internet. The game server
// itself may still be offline.
class ServerReachability : public Reachability {
public:
    explicit ServerReachability(std::string serverAddress)
        : serverAddress(std::move(serverAddress)) {}
    bool HasNetwork() const override;

private:
    const std::string serverAddress;  // such as http://name:port
};
