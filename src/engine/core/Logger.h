#pragma once
#include <exception>
#include <functional>
#include <source_location>
#include <string>
#include <string_view>

enum class LogLevel { Debug, Warning, Error };

// Writes the log of a client or a server, for its operators and developers. By default, it writes
// only errors.
class Logger {
public:
    using Place = std::source_location;

    void LogDebug(std::string_view message, Place place = Place::current()) const;
    void LogWarning(std::string_view message, Place place = Place::current()) const;
    void LogError(std::string_view message, Place place = Place::current()) const;
    void LogError(const std::exception& failure, Place place = Place::current()) const;

    bool enable = true;
    bool fileAndLineEnable = false;
    LogLevel logLevel = LogLevel::Error;  // messages below this level are not written
    std::string context;                  // if set, each message starts with it: "battle 17"

    // Receives each line. If it is empty, lines are written to standard error.
    std::function<void(std::string_view line)> write;

private:
    void Log(LogLevel level, std::string_view message, const Place& place) const;
};
