#pragma once
#include <string_view>

#include "engine/core/Task.h"

class Summon;

// What each thing does that a fighter can call up, by the name that its looks have too.
bool HasScript(std::string_view name);
Task<> (*ScriptOf(std::string_view name))(Summon&);
