#pragma once

// Detects interruptions of a client's connection. They excuse a client that has not reported a hit.
// A connection that is interrupted constantly, or at every hit, is no excuse.
class OutageTracker {
public:
    // Call this each frame. `lag`: seconds by which the client's messages are currently late.
    void Update(double lag, double now, double elapsed);

    bool ExcusesMissingHitReport(double hitAt, double now);

private:
    double currentOutageSeconds =
        0;                          // by how many seconds the client's messages are currently late
    double lastOutageEndedAt = 0;   // the time when the last interruption ended
    double totalOutageSeconds = 0;  // seconds of all interruptions; decreases over time
    // Number of interruptions that have excused hits; decreases over time.
    double excusedOutageCount = 0;
    bool isOutageExcused = false;  // whether the current interruption has excused a hit
};
