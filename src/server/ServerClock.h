#pragma once
#include <algorithm>
#include <cstdint>
#include <ctime>
#include <utility>

// The game server's current time, in Unix seconds. Tests and developers can change it.
struct ServerClock {
    std::int64_t offset = 0;  // seconds by which this clock is ahead of the real time

    std::int64_t Now() const { return (frozenTime ? frozenTime : std::time(nullptr)) + offset; }

    // Returns a time in seconds for timeouts and durations. It never goes back, even if the
    // machine's clock is set back. If the server could not run for a while, for example because of
    // a slow disk, it hardly moves on: requests that had to wait are then not too late.
    std::int64_t MonotonicSeconds() const {
        constexpr std::int64_t maxStep = 2;  // the server calls this at least once a second
        const std::int64_t realTime = Now() - offset;
        elapsedSeconds +=
            std::clamp<std::int64_t>(realTime - std::exchange(lastRealTime, realTime), 0, maxStep);
        elapsedSeconds += std::max<std::int64_t>(offset - std::exchange(lastOffset, offset), 0);
        return elapsedSeconds;
    }

    // Stops the clock for as long as this object exists, so that everything in a request happens in
    // the same second.
    struct FreezeTime {
        explicit FreezeTime(ServerClock& clock, std::time_t time = std::time(nullptr))
            : clock(clock) {
            clock.frozenTime = time;
        }
        ~FreezeTime() { clock.frozenTime = 0; }
        ServerClock& clock;
    };

private:
    std::time_t frozenTime = 0;  // 0 while the clock is running
    // The real time and the offset at the last call of MonotonicSeconds, and what it has returned.
    mutable std::int64_t lastRealTime = std::time(nullptr), lastOffset = 0,
                         elapsedSeconds = lastRealTime;
};
