#include "game/battle/fighters/OutageTracker.h"

#include <algorithm>
#include <utility>

// Hits up to this many seconds before or after an interruption are excused, too.
static constexpr double news = 0.3;
static constexpr double minOutage = 0.5;  // seconds; shorter interruptions excuse nothing
// The client is no longer excused after this many seconds of interruptions in total. Each of these
// seconds is forgotten after `outageRecovery` seconds without interruption.
static constexpr double maxTotalOutage = 20, heals = 2;
// Maximum number of interruptions that excuse hits, and seconds until one of them is forgotten.
static constexpr double mostExcuses = 3, forgottenIn = 20;

void OutageTracker::Update(double silence, double now, double passed) {
    const bool isSilent = silence > std::exchange(currentOutage, silence);
    if (isSilent) backAt = now;
    if (currentOutage <= minOutage) isExcused = false;
    totalOutage = std::max(
        0.0, totalOutage + (isSilent && currentOutage > minOutage ? passed : -passed / heals));
    excusedOutages = std::max(0.0, excusedOutages - passed / forgottenIn);
}

// One interruption excuses all hits that happened during it.
bool OutageTracker::Excuses(double hitAt, double now) {
    const bool wasCut = currentOutage > minOutage && totalOutage < maxTotalOutage;
    if (!wasCut || hitAt <= now - currentOutage - news || hitAt > backAt + news) return false;
    if (!isExcused && excusedOutages + 1 <= mostExcuses) {
        isExcused = true;
        ++excusedOutages;
    }
    return isExcused;
}
