#pragma once
#include <cstdint>
#include <string>
#include <string_view>

class Settings;

// A game day lasts from 06:00 to 06:00 in local time. All times are Unix seconds.

// Makes this process use the game's time zone instead of the machine's, so that phones and game
// server agree on the day. Call it before any thread is started.
void SetTimeZone(const Settings& settings);

constexpr int gameDayStartHour = 6;
constexpr std::int64_t secondsPerDay = 86400;

std::int64_t TimeStampToStartOfDay(std::int64_t time);  // 06:00 on this game day
std::int64_t TimeStampToEndOfDay(std::int64_t time);    // 06:00 on the next game day
// Returns 06:00 on the first day of the month that the game day belongs to.
std::int64_t TimeStampToStartOfMonth(std::int64_t time);
std::int64_t TimeStampToEndOfMonth(std::int64_t time);  // start of the next month

bool IsNightlyPause(std::int64_t time);  // ranked duels and the guild war pause from 00:00 to 06:00

int GetGameWeekday(std::int64_t time);  // weekday of the game day; 0 is Sunday

std::string GetToday(std::int64_t now);  // date of the game day, such as "20261231"

// Returns the number of days that have begun since time1: the whole days between both times, plus
// 1. Returns 0 if time2 is not later than time1.
int DiffDays(std::int64_t time1, std::int64_t time2);

std::string TimestampToDateTime(std::int64_t time);  // "2026-12-31 23:59:59"
std::string TimestampToDate(std::int64_t time);      // "2026-12-31"

// Formats a time for lists: times since midnight as the time of day, earlier ones with the date.
// `milliseconds` is a decimal number. An empty text returns 未知 (unknown); other text throws
// std::invalid_argument.
std::string TimestampToString(std::string_view milliseconds, std::int64_t now);
