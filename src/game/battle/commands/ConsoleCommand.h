#pragma once
#include <span>

#include "game/battle/commands/CommandArguments.h"

// A console command. Its function must read all arguments before it changes anything.
// ExpectNoMoreArguments() checks that none is left.
struct ConsoleCommand {
    std::string_view name;
    std::string_view arguments;  // names of the arguments, for the help text
    std::string_view help;
    CommandResult (*run)(CommandArguments& order);
    bool needsBattle = true;  // false: the command also works on the home screen
};

std::span<const ConsoleCommand> GetBattleCommands();
// Commands with the names that designers and testers use, such as DieEnemy and AddCoinP1.
std::span<const ConsoleCommand> GetDeveloperCommands();

struct ClientCommands {  // console commands that only clients provide
    std::vector<std::span<const ConsoleCommand>> commandLists;
    // Runs a command on the server that hosts the client's battle, and returns the text to print.
    std::function<Task<std::string>(std::string line)> runOnServer;
};
