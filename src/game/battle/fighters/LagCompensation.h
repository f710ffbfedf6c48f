#pragma once
#include <algorithm>
#include <array>
#include <glm/glm.hpp>

// Helps the server to distinguish hits that arrive late over a slow connection from impossible
// ones.

// Recent positions of a fighter. Clients see other fighters where they were a moment ago, so a
// reported hit must be checked against these positions.
class PositionHistory {
public:
    void Record(glm::vec3 place) {  // called every fifth frame, which is 12 times per second
        places[next] = {place.x, place.z};
        next = (next + 1) % places.size();
        count = std::min(count + 1, places.size());
    }
    void Clear() { next = count = 0; }  // call this after a teleport

    glm::vec3 GetRecentPosition() const {  // position a little more than half a second ago
        const std::size_t back = std::min<std::size_t>(count, 8);
        const glm::vec2 place = places[(next + places.size() - back) % places.size()];
        return {place.x, 0, place.y};
    }

    // Returns whether a condition was true for any position in the last two seconds. `lag` adds
    // the seconds by which the messages of the reporting client are delayed.
    bool WasAnywhere(const auto& isThere, double late = 0) const {
        const std::size_t looksBack = std::min(count, static_cast<std::size_t>(12 * (2 + late)));
        for (std::size_t i = 1; i <= looksBack; ++i)
            if (isThere(places[(next + places.size() - i) % places.size()])) return true;
        return false;
    }
    bool WasWithin(glm::vec3 centre, float distance, double lag = 0) const {
        const auto isNear = [&](glm::vec2 place) {
            return glm::length(place - glm::vec2(centre.x, centre.z)) <= distance;
        };
        return WasAnywhere(isNear, lag);
    }

private:
    std::array<glm::vec2, 84> places{};
    std::size_t next = 0, count = 0;
};

// Limits how far a player can walk, based on the time since their last reported position. After an
// interruption they may cover a long distance at once, but time spent standing cannot be saved up.
class MovementBudget {
public:
    // Returns how many of these seconds the player can have walked. `lag`: seconds by which the
    // messages of the client are delayed.
    double Spend(double seconds, double now, double late) {
        countedUntil = std::max(countedUntil, now - jitter - late);
        const double granted = std::min(seconds, now - countedUntil);
        countedUntil += granted;
        return granted;
    }

private:
    static constexpr double jitter = 1;  // seconds of delay that are normal on a bad connection
    double countedUntil = -jitter;
};

// Limits how often something can happen: once per interval on average. Short bursts are allowed.
class Throttle {
public:
    // Returns whether the event is allowed now; `seconds` is the interval. `burst`: how many
    // seconds too early an event may come. `lag`: seconds by which the client's messages are
    // delayed.
    bool TryAcquire(double seconds, double now, double burst = 1.5, double late = 0) {
        const double from = std::max(due, now - late);
        if (from > now + burst) return false;
        due = from + seconds;
        return true;
    }

private:
    double due = 0;
};
