#pragma once
#include <algorithm>
#include <array>
#include <glm/glm.hpp>

// What the server needs to tell a blow that a slow line has held up from one that cannot have been.

// Where a fighter has been in the last two seconds. Whoever strikes at it sees it where it was a
// moment ago.
class Trail {
public:
    void Note(glm::vec3 place) {  // every fifth frame
        places[next] = {place.x, place.z};
        next = (next + 1) % places.size();
        count = std::min(count + 1, places.size());
    }
    void Clear() { next = count = 0; }  // it was put somewhere else

    bool WasWithin(glm::vec3 centre, float distance) const {
        return std::any_of(places.begin(), places.begin() + count, [&](glm::vec2 place) {
            return glm::length(place - glm::vec2(centre.x, centre.z)) <= distance;
        });
    }

private:
    std::array<glm::vec2, 24> places;
    std::size_t next = 0, count = 0;
};

// How long a fighter can have walked since it was heard of last. After a silence it may have much
// to make up for, as long as its link lives.
class Stride {
public:
    // As many of these seconds as there can have been.
    double Grant(double seconds, double now) {
        countedUntil = std::max(countedUntil, now - patience);
        const double granted = std::min(seconds, now - countedUntil);
        countedUntil += granted;
        return granted;
    }

private:
    static constexpr double patience = 5;
    double countedUntil = -patience;
};

// Lets something happen once in so many seconds on average. Some may come in a bunch.
class Pace {
public:
    // `bunch`: how many seconds too early the last of those may be; `late`: how long ago the first
    // can have happened.
    bool Allows(double seconds, double now, double bunch = 1.5, double late = 0) {
        const double from = std::max(due, now - late);
        if (from > now + bunch) return false;
        due = from + seconds;
        return true;
    }

private:
    double due = 0;
};
