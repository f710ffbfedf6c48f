#pragma once
#include <optional>
#include <string>
#include <string_view>

// What players agree to: the pages "/userAgreement" and "/privacyPolicy".
std::optional<std::string> FindDocument(std::string_view path);
