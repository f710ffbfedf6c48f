#pragma once
#include <optional>
#include <string>
#include <string_view>

// The texts that players can read in their browser: "/userAgreement" and "/privacyPolicy".
std::optional<std::string> FindDocument(std::string_view path);
