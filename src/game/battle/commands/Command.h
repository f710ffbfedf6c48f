#pragma once
#include <span>

#include "game/battle/commands/Order.h"

// A command takes its words from the order, and ends with End() before it does anything.
struct Command {
    std::string_view name, arguments, help;
    CommandAnswer (*run)(CommandArguments& order);
    bool needsBattle = true;  // else it works at home too
};

std::span<const Command> BattleCommands();
// Those that speak as designers and testers do: DieEnemy, AddCoinP1.
std::span<const Command> DevelopersCommands();

// A client that can show more than battles have to tell provides its commands here.
struct ClientCommands {
    std::vector<std::span<const Command>> lists;
};
