#pragma once
#include <array>
#include <functional>
#include <string>

#include "engine/core/Task.h"

class App;

// Console commands that change a running battle, for developers, designers and tests. An example is
// `hp e1 0`; `help` lists them all. They can be entered in the developers' console, in scripts that
// control a client, and in scripts for `inspect battle`, a tool that plays battles without a
// screen. All functions throw std::runtime_error with the reason if a command fails.

// Runs a command on a client, or on the server of a battle. Waits for the battle to start if the
// command needs one, and then until the command is finished. Returns the text to print. If only the
// server can run the command, the client sends it there: see ClientCommands::runOnServer. The
// server then gets the ID of this player as `callerId`.
Task<std::string> ExecuteCommand(App& peer, std::string line, std::int32_t callerId = 0);

// The peers that a command can access: in simulated battles all peers, otherwise only the peer on
// which it runs.
struct BattlePeers {
    App* server = nullptr;  // or the host; null if the server runs elsewhere
    // The clients of players 1 and 2; a host is also a client. If a client can only access itself,
    // it is the first one, even if it belongs to player 2.
    std::array<App*, 2> clients{};
    // ID of the player whose client has sent the command to the server; otherwise 0
    std::int32_t callerId = 0;
};

struct CommandResult {
    std::string text;
    // The next command waits until this returns true. Empty if the command is already finished.
    std::function<bool()> isDone;
};
CommandResult ExecuteCommand(const BattlePeers& peers, const std::string& line);

// Returns whether the room has started on all of these peers. Peers that do not take part in the
// battle are ignored.
bool HasRoomStarted(const BattlePeers& peers, int room);
