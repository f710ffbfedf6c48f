#pragma once
#include <cstdint>
#include <string>
#include <string_view>

class Settings;

// The game counts its days from 06:00 to 06:00, in local time. Times are Unix seconds.

// From then on this process goes by the game's zone, wherever its machine stands, so that phones
// and game server agree on the day. Call it before there are threads.
void UseTimeZone(const Settings& settings);

constexpr int firstHour = 6;  // of a game day
constexpr std::int64_t secondsADay = 86400;

std::int64_t TimeStampToStartOfDay(std::int64_t time);
std::int64_t TimeStampToEndOfDay(std::int64_t time);
std::int64_t TimeStampToStartOfMonth(
    std::int64_t time);  // 06:00 on the first of the game day's month
std::int64_t TimeStampToEndOfMonth(std::int64_t time);  // where the next month starts

// Between midnight and six, when ranked duels and the guild war pause.
bool IsRestTime(std::int64_t time);

int GetGameWeekday(std::int64_t time);  // of the game day; 0 is Sunday

std::string GetToday(std::int64_t now);  // the game day's date, "20261231"

// Days begun since time1: 0 when time2 is not later, and whole days plus one otherwise.
int DiffDays(std::int64_t time1, std::int64_t time2);

std::string TimestampToDateTime(std::int64_t time);  // "2026-12-31 23:59:59"
std::string TimestampToDate(std::int64_t time);      // "2026-12-31"

// How lists tell when something was, from milliseconds in decimal: the time of day for today's,
// else the date. Throws std::invalid_argument for other text.
std::string TimestampToString(std::string_view milliseconds, std::int64_t now);
