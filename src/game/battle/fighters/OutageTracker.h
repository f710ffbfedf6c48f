#pragma once

// Detects interruptions of a client's connection. They excuse a client that has not reported a hit.
// A connection that is interrupted constantly, or at every hit, is no excuse.
class OutageTracker {
public:
    // Call this each frame. `lag`: seconds by which the client's messages are currently late.
    void Update(double lag, double now, double elapsed);  // detects connection outages

    // Returns whether an interruption explains why the client has not reported the hit at `hitAt`.
    bool ExcusesMissingHitReport(double hitAt, double now);

private:
    // How many seconds late the client's messages currently are.
    double currentOutageSeconds = 0;
    double lastOutageEndedAt = 0;   // the time when the last interruption ended
    double totalOutageSeconds = 0;  // seconds of all interruptions; decreases over time
    // It decreases gradually over time, so it can have a fraction.
    double acceptedOutageCount = 0;         // outages that have excused missing hit reports
    bool isOutageAcceptedAsExcuse = false;  // the current outage has excused a missing hit report
};
