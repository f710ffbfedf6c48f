#include "game/battle/fighters/CutLine.h"

#include <algorithm>
#include <utility>

// Seconds
static constexpr double news = 0.3;       // of a blow have been under way when a line is cut
static constexpr double minOutage = 0.5;  // a silence in which a client may have missed a blow
static constexpr double maxTotalOutage = 20, heals = 2;
static constexpr double mostExcuses = 3, forgottenIn = 20;

void OutageTracker::Update(double silence, double now, double passed) {
    const bool isSilent = silence > std::exchange(currentOutage, silence);
    if (isSilent) backAt = now;
    if (currentOutage <= minOutage) isExcused = false;
    totalOutage = std::max(
        0.0, totalOutage + (isSilent && currentOutage > minOutage ? passed : -passed / heals));
    excusedOutages = std::max(0.0, excusedOutages - passed / forgottenIn);
}

// A cut excuses all that fell into it.
bool OutageTracker::Excuses(double hitAt, double now) {
    const bool wasCut = currentOutage > minOutage && totalOutage < maxTotalOutage;
    if (!wasCut || hitAt <= now - currentOutage - news || hitAt > backAt + news) return false;
    if (!isExcused && excusedOutages + 1 <= mostExcuses) {
        isExcused = true;
        ++excusedOutages;
    }
    return isExcused;
}
