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
    // machine's clock is set back.
    std::int64_t MonotonicSeconds() const {
        const std::int64_t now = Now();
        elapsedSeconds += std::max<std::int64_t>(now - std::exchange(lastReturnedTime, now), 0);
        return elapsedSeconds;
    }

    // Stops the clock for as long as this object exists, so that everything in a request happens in
    // the same second.
    struct FreezeTime {
        explicit FreezeTime(ServerClock& clock) : clock(clock) {
            clock.frozenTime = std::time(nullptr);
        }
        ~FreezeTime() { clock.frozenTime = 0; }
        ServerClock& clock;
    };

private:
    std::time_t frozenTime = 0;                 // 0 while the clock is running
    mutable std::int64_t lastReturnedTime = 0;  // time of the last call of MonotonicSeconds
    mutable std::int64_t elapsedSeconds = 0;    // what MonotonicSeconds has returned last
};
