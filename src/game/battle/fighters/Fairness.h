#pragma once
#include <algorithm>
#include <array>
#include <glm/glm.hpp>

// What the server needs to tell a blow that a slow line has held up from one that cannot have been.

// Where a fighter has been lately. Whoever strikes at it sees it where it was a moment ago.
class PositionHistory {
public:
    void Record(glm::vec3 place) {  // every fifth frame
        places[next] = {place.x, place.z};
        next = (next + 1) % places.size();
        count = std::min(count + 1, places.size());
    }
    void Clear() { next = count = 0; }  // it was put somewhere else

    glm::vec3 GetRecentPosition() const {  // a little more than half a second
        const std::size_t back = std::min<std::size_t>(count, 8);
        const glm::vec2 place = places[(next + places.size() - back) % places.size()];
        return {place.x, 0, place.y};
    }

    // In the last two seconds, and for so many more as who says so is late.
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

// How long a fighter can have walked since it was heard of last. After a silence it may have much
// to make up for; who has stood still has not.
class MovementBudget {
public:
    // As many of these seconds as there can have been; `late` as below.
    double Spend(double seconds, double now, double late) {
        countedUntil = std::max(countedUntil, now - jitter - late);
        const double granted = std::min(seconds, now - countedUntil);
        countedUntil += granted;
        return granted;
    }

private:
    static constexpr double jitter = 1;  // of a bad line that is not cut
    double countedUntil = -jitter;
};

// Lets something happen once in so many seconds on average. Some may come in a bunch.
class Throttle {
public:
    // `bunch`: how many seconds too early the last of those may be; `late`: how long ago the first
    // can have happened.
    bool TryAcquire(double seconds, double now, double burst = 1.5, double late = 0) {
        const double from = std::max(due, now - late);
        if (from > now + burst) return false;
        due = from + seconds;
        return true;
    }

private:
    double due = 0;
};
