#pragma once

#include <span>

#include "game/battle/commands/ConsoleCommand.h"

// Provides the console commands for developers that need a client with a screen.
void AddClientCommands(App& client);

std::span<const ConsoleCommand> GetTrailerCommands();
