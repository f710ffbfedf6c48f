#pragma once
#include <functional>

// Opens the developers' console. Only development builds provide this service.
struct DevelopersConsole {
    std::function<void()> open;
};
