#include "game/battle/fighters/OutageTracker.h"

#include <algorithm>
#include <utility>

// An interruption also excuses missing reports of hits up to this many seconds before or after it.
static constexpr double tolerance = 0.3;
static constexpr double minOutage = 0.5;  // seconds; shorter interruptions excuse nothing
// The client is no longer excused after this many seconds of interruptions in total. Each of these
// seconds is forgotten after `outageRecovery` seconds without interruption.
static constexpr double maxTotalOutage = 20, outageRecovery = 2;
// Maximum number of interruptions that excuse hits, and seconds until one of them is forgotten.
static constexpr double maxExcuses = 3, excuseRecovery = 20;

void OutageTracker::Update(double lag, double now, double elapsed) {
    const bool isInterrupted = lag > std::exchange(currentOutage, lag);
    if (isInterrupted) lastOutageEndedAt = now;
    if (currentOutage <= minOutage) isExcused = false;
    totalOutage = std::max(0.0, totalOutage + (isInterrupted && currentOutage > minOutage
                                                   ? elapsed
                                                   : -elapsed / outageRecovery));
    excusedOutages = std::max(0.0, excusedOutages - elapsed / excuseRecovery);
}

// Returns whether an interruption of the connection excuses the client for not reporting a hit. One
// interruption excuses all hits that happened during it.
bool OutageTracker::ExcusesHit(double hitAt, double now) {
    const bool hasOutage = currentOutage > minOutage && totalOutage < maxTotalOutage;
    if (!hasOutage || hitAt <= now - currentOutage - tolerance ||
        hitAt > lastOutageEndedAt + tolerance)
        return false;
    if (!isExcused && excusedOutages + 1 <= maxExcuses) {
        isExcused = true;
        ++excusedOutages;
    }
    return isExcused;
}
