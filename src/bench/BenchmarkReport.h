#pragma once
#include <functional>
#include <string>

// Prints our figures beside the bars that they should reach.
class BenchmarkReport {
public:
    // A figure that should be no more than its bar. The unit stands behind both.
    void ExpectAtMost(const std::string& name, double measured, double bar,
                      const std::string& unit);

    int Missed() const { return missed; }

private:
    int missed = 0;
};

double TimeOf(const std::function<void()>& work);  // in milliseconds

// Milliseconds of the best of five runs: what else the machine does is no fault of ours.
double BestTime(const std::function<void()>& work);
