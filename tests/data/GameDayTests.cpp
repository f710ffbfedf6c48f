#include <doctest/doctest.h>

#include <cstdlib>
#include <ctime>

#include "game/data/GameDay.h"

// Sets a time zone whose daylight saving time starts on 30 March 2025.
static void SetTimeZone() {
    setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1);
    tzset();
}

static std::int64_t MakeTime(int year, int month, int day, int hour, int minute = 0,
                             int second = 0) {
    std::tm date{.tm_sec = second,
                 .tm_min = minute,
                 .tm_hour = hour,
                 .tm_mday = day,
                 .tm_mon = month - 1,
                 .tm_year = year - 1900,
                 .tm_isdst = -1};
    return std::mktime(&date);
}

TEST_CASE("a game day starts at six in the morning, also when the clocks change") {
    SetTimeZone();
    const struct {
        std::int64_t time, expectedDayStart, expectedDayEnd, month;
    } cases[] = {
        {MakeTime(2025, 5, 10, 5, 59, 59), MakeTime(2025, 5, 9, 6), MakeTime(2025, 5, 10, 6),
         MakeTime(2025, 5, 1, 6)},
        {MakeTime(2025, 5, 10, 6), MakeTime(2025, 5, 10, 6), MakeTime(2025, 5, 11, 6),
         MakeTime(2025, 5, 1, 6)},
        {MakeTime(2025, 3, 1, 3), MakeTime(2025, 2, 28, 6), MakeTime(2025, 3, 1, 6),
         MakeTime(2025, 2, 1, 6)},
        {MakeTime(2025, 3, 30, 5), MakeTime(2025, 3, 29, 6), MakeTime(2025, 3, 30, 6),
         MakeTime(2025, 3, 1, 6)},
        {MakeTime(2027, 1, 1, 3), MakeTime(2026, 12, 31, 6), MakeTime(2027, 1, 1, 6),
         MakeTime(2026, 12, 1, 6)},
    };
    for (const auto& [time, expectedDayStart, expectedDayEnd, month] : cases) {
        CAPTURE(TimestampToDateTime(time));
        CHECK(TimeStampToStartOfDay(time) == expectedDayStart);
        CHECK(TimeStampToEndOfDay(time) == expectedDayEnd);
        CHECK(TimeStampToStartOfMonth(time) == month);
    }
    CHECK(TimeStampToEndOfMonth(MakeTime(2026, 12, 31, 12)) == MakeTime(2027, 1, 1, 6));
    CHECK(GetToday(MakeTime(2027, 1, 1, 3)) == "20261231");
    CHECK(GetGameWeekday(MakeTime(2027, 1, 1, 3)) == 4);
    CHECK(DiffDays(0, 0) == 0);
    CHECK(DiffDays(0, 86399) == 1);
    CHECK(DiffDays(0, 86400) == 2);
    CHECK(DiffDays(5, 3) == 0);
}

TEST_CASE("timestamps show the time for today and the date for other days") {
    SetTimeZone();
    const std::int64_t now = MakeTime(2025, 5, 10, 12);
    const auto text = [&](std::int64_t time) {
        return TimestampToString(std::to_string(time * 1000 + 999), now);
    };
    CHECK(text(now) == "12:00");
    CHECK(text(MakeTime(2025, 5, 10, 0)) == "00:00");
    CHECK(text(MakeTime(2025, 5, 9, 23, 59)) == "05-09 23:59");
    CHECK(text(MakeTime(2025, 1, 1, 0)) == "01-01 00:00");
    CHECK(text(MakeTime(2024, 12, 31, 23, 59)) == "2024-12-31");
    CHECK(TimestampToString("", now) == "未知");
    CHECK_THROWS(TimestampToString("soon", now));
}
