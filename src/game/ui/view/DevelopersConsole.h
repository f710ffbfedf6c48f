#pragma once
#include <functional>

// Only development builds provide this service.
struct DevelopersConsole {
    std::function<void()> open;
};
