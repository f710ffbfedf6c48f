#include "server/Season.h"

#include <ctime>

#include "game/data/GameDay.h"

static std::tm Local(std::int64_t time) {
    std::tm moment{};
    localtime_r(&time, &moment);
    return moment;
}

Season SeasonAt(std::int64_t now) {
    const std::int64_t start = TimeStampToStartOfMonth(now);
    const std::tm month = Local(start);
    return {.id = (month.tm_year + 1900) * 100 + month.tm_mon + 1,
            .number = month.tm_mon + 1,
            .start = start,
            .end = TimeStampToEndOfMonth(now) - 1};
}

bool IsRestTime(std::int64_t now) { return Local(now).tm_hour < firstHour; }
