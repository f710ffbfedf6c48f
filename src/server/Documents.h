#pragma once
#include <optional>
#include <string>
#include <string_view>

class Settings;

// Returns the HTML page for the path "/userAgreement" or "/privacyPolicy", or nothing for other
// paths. Both pages contain the operator's contact address, which is read from the settings.
std::optional<std::string> FindLegalPage(const Settings& settings, std::string_view path);
