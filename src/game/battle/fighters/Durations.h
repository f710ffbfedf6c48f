#pragma once

// Durations in seconds that several kinds of fighters or battles use.
inline constexpr double turnSeconds = 0.2;  // time in which a fighter turns to a new direction
// How late a message can arrive over a bad connection, in either direction.
inline constexpr double maxReportDelay = 2;
// Seconds from the end of a battle until its result is shown.
inline constexpr double resultDelay = 1;
