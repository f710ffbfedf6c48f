#pragma once
#include <filesystem>
#include <string>
#include <vector>

class GameServer;

// The words of a command, such as {"ban", "7"}.
using OwnerCommand = std::vector<std::string>;

// Receives the commands of the server's owner while the server is running. It is a Unix socket in
// the data folder, which only the user who runs the server can open. Each command and each response
// is one message, so a client that stops in the middle cannot delay the server.
class OwnerSocket {
public:
    explicit OwnerSocket(const std::filesystem::path& dataFolder);
    ~OwnerSocket();
    OwnerSocket(const OwnerSocket&) = delete;

    void HandleCommand(GameServer& server);  // call this when the socket is readable

    const int descriptor;
};

// Sends a command to the server that uses this data folder. Returns the text to print. Throws
// std::runtime_error with the reason if the command fails.
std::string SendOwnerCommand(const std::filesystem::path& dataFolder, const OwnerCommand& command);
