#pragma once
#include <algorithm>
#include <array>
#include <glm/glm.hpp>

// Helps the server to distinguish reports that arrive late over a slow connection from impossible
// ones.

// Recent positions of a fighter. Clients see other fighters where they were a moment ago, so a
// reported hit must be checked against these positions.
class PositionHistory {
public:
    // Call this every fifth frame: the other functions expect 12 positions per second.
    void RecordPosition(glm::vec3 position) {
        recentFighterPositions[nextPositionIndex] = {position.x, position.z};
        nextPositionIndex = (nextPositionIndex + 1) % recentFighterPositions.size();
        count = std::min(count + 1, recentFighterPositions.size());
    }

    glm::vec3 GetRecentPosition() const {  // position a little more than half a second ago
        const std::size_t stepsBack = std::min<std::size_t>(count, 8);
        const glm::vec2 position =
            recentFighterPositions[(nextPositionIndex + recentFighterPositions.size() - stepsBack) %
                                   recentFighterPositions.size()];
        return {position.x, 0, position.y};
    }

    // Returns whether a condition was true for any position in the last two seconds. `lag` adds
    // the seconds by which the messages of the reporting client are delayed.
    bool MatchesAnyRecentPosition(const auto& condition, double lag = 0) const {
        const std::size_t positionsToTest =
            std::min(count, static_cast<std::size_t>(12 * (2 + lag)));
        for (std::size_t i = 1; i <= positionsToTest; ++i)
            if (condition(
                    recentFighterPositions[(nextPositionIndex + recentFighterPositions.size() - i) %
                                           recentFighterPositions.size()]))
                return true;
        return false;
    }
    bool WasWithinDistance(glm::vec3 centre, float distance, double lag = 0) const {
        const auto isNear = [&](glm::vec2 position) {
            return glm::length(position - glm::vec2(centre.x, centre.z)) <= distance;
        };
        return MatchesAnyRecentPosition(isNear, lag);
    }

private:
    std::array<glm::vec2, 84> recentFighterPositions{};  // x and z, 12 per second
    std::size_t nextPositionIndex = 0;
    std::size_t count = 0;
};

// Stops manipulated clients from moving their player too fast. After an interruption of the
// connection, players may cover a long distance at once, but standing still saves up only a little
// time.
class WalkTimeLimiter {
public:
    // Limits a movement that a client reports and that takes `seconds` of walking. Returns for how
    // many of these seconds the player can really have walked since the previous movement. This
    // time is then no longer available for later movements. `lag`: seconds by which the messages of
    // the client are delayed.
    double LimitWalkSecondsReportedByClient(double seconds, double now, double lag) {
        earliestEndOfLastMovement =
            std::max(earliestEndOfLastMovement, now - toleratedDelaySeconds - lag);
        const double granted = std::min(seconds, now - earliestEndOfLastMovement);
        earliestEndOfLastMovement += granted;
        return granted;
    }

private:
    // Network delay that is tolerated in addition to `lag`, because it is normal on bad
    // connections.
    static constexpr double toleratedDelaySeconds = 1;
    // The next movement cannot have started before this time.
    double earliestEndOfLastMovement = -toleratedDelaySeconds;
};

// Limits how often something can happen: once per interval on average. Short bursts are allowed.
class Throttle {
public:
    // Returns whether the event is allowed now; `seconds` is the interval. `burst`: how many
    // seconds too early an event may come. `lag`: seconds by which the client's messages are
    // delayed.
    bool TryAcquire(double seconds, double now, double burst = 1.5, double lag = 0) {
        const double startsAt = std::max(nextAllowedAt, now - lag);
        if (startsAt > now + burst) return false;
        nextAllowedAt = startsAt + seconds;
        return true;
    }

private:
    double nextAllowedAt = 0;
};
