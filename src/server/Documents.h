#pragma once
#include <optional>
#include <string>
#include <string_view>

class Settings;

// What players agree to: the pages "/userAgreement" and "/privacyPolicy". Both end with the setting
// Contact.
std::optional<std::string> FindDocument(const Settings& settings, std::string_view path);
