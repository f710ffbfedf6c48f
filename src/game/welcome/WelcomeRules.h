#pragma once
#include <string>
#include <string_view>

// What a new player may enter. These check it before the game server does, and give the text to
// show for the first fault, or nothing.

bool isRightID(std::string_view id);  // a resident's identity number, by its check character

std::string_view FindRealNameError(std::string_view name, std::string_view id);

// What the game server's refusal of a real name means; "IsMinor" has an alert of its own.
std::string RealNameRefusal(const std::string& message);
