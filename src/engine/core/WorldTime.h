#pragma once
#include <chrono>
#include <cstdint>

// The date and time that players live by, in Unix seconds. The loop's clock only counts from the
// start of the app.
class WorldTime {
public:
    std::int64_t Now() const { return NowInMilliseconds() / 1000; }
    std::int64_t NowInMilliseconds() const { return Machine() + ahead; }

    // Goes on from that second, as another clock tells it.
    void Follow(std::int64_t second) {
        // What has just been told is a little old: no going back and forth for that.
        if (second <= Now() && Now() <= second + 2) return;
        ahead = second * 1000 - Machine();
    }

private:
    static std::int64_t Machine() {
        using namespace std::chrono;
        return duration_cast<milliseconds>(system_clock::now().time_since_epoch()).count();
    }

    std::int64_t ahead = 0;  // of this machine's clock, in milliseconds
};
