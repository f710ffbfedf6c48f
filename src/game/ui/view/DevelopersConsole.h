#pragma once
#include <functional>

// Only builds for developers provide it.
struct DevelopersConsole {
    std::function<void()> open;
};
