#pragma once
#include <array>
#include <functional>
#include <string>

#include "engine/core/Task.h"

class App;

// Commands bend a running battle, for developers, designers and tests: `enemy 101 2 -3`, `hp e1 0`.
// `help` lists them. They are heard in the developers' console, in the scripts that drive a client,
// and in the files of `inspect battle`. All functions throw std::runtime_error that says why, when
// something cannot be done.

// On a device's client: in its battle, once its player is there, unless the command needs none.
// Goes on until it is done, and comes back with what it answers.
Task<std::string> ExecuteCommand(App& client, std::string line);

// Whom a command reaches: a client its own, or all peers of a battle in one process.
struct BattlePeers {
    App* server = nullptr;          // or host
    std::array<App*, 2> clients{};  // of players 1 and 2; a host is its own client
};

struct CommandAnswer {
    std::string text;              // to be printed
    std::function<bool()> isDone;  // the next command waits for it, where there is one
};
CommandAnswer ExecuteCommand(const BattlePeers& peers, const std::string& line);

// Whether all of them stand in that room, and it is being played.
bool HasRoomStarted(const BattlePeers& peers, int room);
