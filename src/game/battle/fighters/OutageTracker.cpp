#include "game/battle/fighters/OutageTracker.h"

#include <algorithm>
#include <utility>

// An interruption also excuses missing reports of hits up to this many seconds before or after it.
static constexpr double tolerance = 0.3;
// Seconds; a shorter interruption is no excuse for a missing hit report.
static constexpr double minOutage = 0.5;
// Once a client's interruptions add up to this many seconds, they no longer excuse missing hit
// reports. Each of these seconds is forgotten after `outageRecovery` seconds without interruption.
static constexpr double maxTotalOutage = 20, outageRecovery = 2;
// Maximum number of interruptions that can excuse missing hit reports, and the seconds until one of
// them is forgotten.
static constexpr double maxExcuses = 3, excuseRecovery = 20;

void OutageTracker::Update(double lag, double now, double elapsed) {
    const bool isInterrupted = lag > std::exchange(currentOutageSeconds, lag);
    if (isInterrupted) lastOutageEndedAt = now;
    if (currentOutageSeconds <= minOutage) isOutageAcceptedAsExcuse = false;
    totalOutageSeconds =
        std::max(0.0, totalOutageSeconds + (isInterrupted && currentOutageSeconds > minOutage
                                                ? elapsed
                                                : -elapsed / outageRecovery));
    acceptedOutageCount = std::max(0.0, acceptedOutageCount - elapsed / excuseRecovery);
}

bool OutageTracker::ExcusesMissingHitReport(double hitAt, double now) {
    const bool hasOutage = currentOutageSeconds > minOutage && totalOutageSeconds < maxTotalOutage;
    if (!hasOutage || hitAt <= now - currentOutageSeconds - tolerance ||
        hitAt > lastOutageEndedAt + tolerance)
        return false;
    if (!isOutageAcceptedAsExcuse && acceptedOutageCount + 1 <= maxExcuses) {
        isOutageAcceptedAsExcuse = true;
        ++acceptedOutageCount;
    }
    return isOutageAcceptedAsExcuse;
}
