#pragma once

// Seconds that fighters of several kinds, or battles of several kinds, have in common.
inline constexpr double turnSeconds = 0.2;   // to face another way
inline constexpr double maxReportDelay = 2;  // over a bad line, in either direction
inline constexpr double resultDelay = 1;     // at a battle that has ended, until its result
