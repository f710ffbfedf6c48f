#include "engine/core/Logger.h"

#include <cstdio>
#include <ctime>

static constexpr std::string_view tag = "GAME";

void Logger::LogDebug(std::string_view message, Place place) const {
    Log(LogLevel::Debug, message, place);
}

void Logger::LogWarning(std::string_view message, Place place) const {
    Log(LogLevel::Warning, message, place);
}

void Logger::LogError(std::string_view message, Place place) const {
    Log(LogLevel::Error, message, place);
}

void Logger::LogError(const std::exception& failure, Place place) const {
    Log(LogLevel::Error, failure.what(), place);
}

void Logger::Log(LogLevel level, std::string_view message, const Place& place) const {
    if (!enable || level < logLevel) return;
    std::string line = "[" + std::string(tag) + "] - ";
    if (fileAndLineEnable) {
        std::string_view file = place.file_name();
        file.remove_prefix(file.rfind('/') + 1);
        line += std::string(file) + ":" + std::to_string(place.line()) + " - ";
    }
    if (!context.empty()) line += context + ": ";
    line += message;
    if (write) return write(line);
    static constexpr const char* names[] = {"debug", "warning", "error"};
    const std::time_t now = std::time(nullptr);
    std::tm time{};
    char clock[32];
    std::strftime(clock, sizeof clock, "%F %T", localtime_r(&now, &time));
    std::fprintf(stderr, "%s %s %s\n", clock, names[static_cast<int>(level)], line.c_str());
}
