#pragma once

// Durations in seconds that several kinds of fighters or battles use.

// Time in which a fighter turns to a new direction.
inline constexpr double turnSeconds = 0.2;
// How late the server accepts a client's report. Includes the time until the client learns of an
// event, such as the end of a bonus.
inline constexpr double maxReportDelay = 2;
// Seconds that some battles wait at their end before they show the result.
inline constexpr double resultDelay = 1;
