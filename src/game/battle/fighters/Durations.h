#pragma once

// Durations in seconds that several kinds of fighters or battles use.

// Time in which a fighter turns to a new direction.
inline constexpr double turnSeconds = 0.2;
// Maximum delay of a message over a bad connection, from the client to the server or back.
inline constexpr double maxReportDelay = 2;
// Seconds from the end of a battle until its result is shown.
inline constexpr double resultDelay = 1;
