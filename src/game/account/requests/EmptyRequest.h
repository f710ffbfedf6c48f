#pragma once
#include <algorithm>

#include "game/account/requests/Response.h"

// A path as part of a type, for requests that differ in nothing else.
template <std::size_t size>
struct PathText {
    consteval PathText(const char (&path)[size]) { std::ranges::copy(path, text); }
    char text[size];
};

// A request without a form.
template <PathText askedAt, class Answer>
struct EmptyRequest {
    static constexpr std::string_view path = askedAt.text;
    using Data = Answer;
};
