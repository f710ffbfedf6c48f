#pragma once
#include <array>
#include <functional>
#include <string>

class App;

// Commands bend a running battle, for developers, designers and tests: `enemy 101 2 -3`, `hp e1 0`.
// docs of each: the command `help`. They are heard in the console, in the scripts that drive a
// client, and in the files of `inspect battle`.

// Whom they reach: all peers of a battle in one process, or a client its own.
struct BattlePeers {
    App* server = nullptr;          // or host
    std::array<App*, 2> clients{};  // of players 1 and 2; a host is its own client

    static BattlePeers Of(App& client);  // alone, of a device
};

struct CommandAnswer {
    std::string text;              // to be printed
    std::function<bool()> isDone;  // the next command waits for it, where there is one
};

// Whether all of them stand in that room, and it is being played.
bool HasBegun(const BattlePeers& peers, int room);

// Throws std::runtime_error that says why, when it cannot be done.
CommandAnswer Obey(const BattlePeers& peers, const std::string& line);
