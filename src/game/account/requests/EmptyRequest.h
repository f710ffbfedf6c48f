#pragma once
#include <algorithm>

#include "game/account/requests/Response.h"

// The path of a request as a template argument.
template <std::size_t size>
struct EndpointPath {
    consteval EndpointPath(const char (&path)[size]) { std::ranges::copy(path, text); }
    char text[size];
};

template <EndpointPath requestPath, class ResponseData>
struct EmptyRequest {
    static constexpr std::string_view path = requestPath.text;
    using Data = ResponseData;
};
