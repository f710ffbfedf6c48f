#pragma once
#include <optional>
#include <string>
#include <string_view>

class Settings;

// Returns the HTML page for the path "/", "/userAgreement" or "/privacyPolicy", or nothing for
// other paths. The operator's contact address in these pages comes from the settings.
std::optional<std::string> FindPage(const Settings& settings, std::string_view path);
