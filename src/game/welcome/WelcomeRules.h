#pragma once
#include <string>
#include <string_view>

// Checks of the real names and identity card numbers that new players must enter.

// Checks the length and the check digit of an identity card number.
bool isRightID(std::string_view id);

// Returns a text that explains what is wrong with the real name or the identity card number, or an
// empty text if both seem right.
std::string_view FindRealNameError(std::string_view name, std::string_view id);

// Returns the text that explains why the game server has refused a real name. The refusal "IsMinor"
// is not included, because it has an alert of its own.
std::string GetRealNameErrorText(const std::string& message);
