#pragma once
#include <optional>
#include <string>
#include <string_view>

struct Document {
    const char* type;
    std::string text;
};

// What players agree to: "/userAgreement" and "/privacyPolicy" are pages for their browser, the
// same with ".txt" are texts for the game.
std::optional<Document> FindDocument(std::string_view path);
