#pragma once

#include <span>

#include "game/battle/commands/Command.h"

// Commands of developers that only a client with a screen can obey.
void ProvideCommands(App& client);

std::span<const Command> TrailerCommands();  // for trailers
