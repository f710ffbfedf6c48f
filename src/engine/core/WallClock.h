#pragma once
#include <chrono>
#include <cstdint>

// The current date and time in Unix seconds. (Loop::clock, in contrast, starts at 0 with the app.)
class WallClock {
public:
    std::int64_t Now() const { return NowInMilliseconds() / 1000; }
    std::int64_t NowInMilliseconds() const { return GetSystemMilliseconds() + offsetMilliseconds; }

    // Sets this clock to the server's time, in Unix seconds.
    void SyncToServerTime(std::int64_t serverTime) {
        // A received time is always slightly outdated. Ignore it if this clock is at most two
        // seconds ahead of it, so that the clock does not jump back and forth.
        if (serverTime <= Now() && Now() <= serverTime + 2) return;
        offsetMilliseconds = serverTime * 1000 - GetSystemMilliseconds();
    }

private:
    static std::int64_t GetSystemMilliseconds() {
        using namespace std::chrono;
        return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    }

    std::int64_t offsetMilliseconds = 0;  // this clock minus the machine's clock
};
