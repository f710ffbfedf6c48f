#pragma once

// Detects interruptions of a client's connection. They excuse a client that has not reported a hit.
// A connection that is interrupted constantly, or at every hit, is no excuse.
class OutageTracker {
public:
    // Call this each frame. `lag`: seconds by which the client's messages are currently late.
    void Update(double lag, double now, double elapsed);

    // Returns whether an interruption of the connection excuses the client for not reporting the
    // hit at `hitAt`. One interruption can excuse several hits.
    bool ExcusesMissingHitReport(double hitAt, double now);

private:
    // How many seconds late the client's messages currently are.
    double currentOutageSeconds = 0;
    double lastOutageEndedAt = 0;
    double totalOutageSeconds = 0;  // seconds of all interruptions; decreases over time
    // Number of interruptions that have excused missing hit reports. It decreases gradually, so it
    // can have a fraction.
    double acceptedOutageCount = 0;
    bool isOutageAcceptedAsExcuse = false;
};
