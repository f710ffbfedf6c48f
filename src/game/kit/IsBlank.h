#pragma once
#include <string_view>

// Whether there is nothing to see in what a player has written: only spaces of any kind.
bool IsBlank(std::string_view text);
