#pragma once
#include <chrono>
#include <exception>
#include <functional>
#include <set>
#include <source_location>
#include <string>
#include <string_view>

enum class LogLevel { Debug, Info, Warning, Error };

// Writes the log of a client or a server. By default, it writes only errors.
class Logger {
public:
    using SourceLocation = std::source_location;

    void LogDebug(std::string_view message,
                  SourceLocation location = SourceLocation::current()) const;
    void LogInfo(std::string_view message,
                 SourceLocation location = SourceLocation::current()) const;
    void LogWarning(std::string_view message,
                    SourceLocation location = SourceLocation::current()) const;
    void LogError(std::string_view message,
                  SourceLocation location = SourceLocation::current()) const;
    void LogError(const std::exception& failure,
                  SourceLocation location = SourceLocation::current()) const;
    // For errors that can occur in each frame: writes each message at most once a minute.
    void LogFrequentError(std::string_view message,
                          SourceLocation location = SourceLocation::current()) const;

    bool enable = true;
    bool logsFileAndLine = false;
    LogLevel logLevel = LogLevel::Error;
    std::string context;  // if set, each message starts with it: "battle 17"

    // Called with each line of the log. If this is empty, lines are written to standard error.
    std::function<void(std::string_view line)> writeLine;

private:
    void Log(LogLevel level, std::string_view message, const SourceLocation& location) const;

    // The frequent errors that were written since `frequentErrorsStart`.
    mutable std::set<std::string, std::less<>> frequentErrors;
    mutable std::chrono::steady_clock::time_point frequentErrorsStart;
};
