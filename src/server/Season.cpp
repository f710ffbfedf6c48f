#include "server/Season.h"

#include <ctime>

#include "game/data/GameDay.h"

Season GetSeasonAt(std::int64_t now) {
    const std::int64_t start = TimeStampToStartOfMonth(now);
    std::tm month{};
    localtime_r(&start, &month);
    return {.id = (month.tm_year + 1900) * 100 + month.tm_mon + 1,
            .number = month.tm_mon + 1,
            .start = start,
            .end = TimeStampToEndOfMonth(now) - 1};
}
