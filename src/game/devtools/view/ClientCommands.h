#pragma once

#include <span>

#include "game/battle/commands/ConsoleCommand.h"

// Adds the commands of the developers' console that only work on a client with a screen.
void AddClientCommands(App& client);

std::span<const ConsoleCommand> GetTrailerCommands();
