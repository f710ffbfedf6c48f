#pragma once
#include <functional>
#include <string>

// Prints measured values next to the limits that they should not exceed.
class BenchmarkReport {
public:
    // Prints a value and its limit, both in `unit`. Counts the value as missed if it is above the
    // limit.
    void ExpectAtMost(const std::string& name, double measured, double bar,
                      const std::string& unit);

    int Missed() const { return missed; }

private:
    int missed = 0;
};

double TimeOf(const std::function<void()>& work);  // in milliseconds

// Milliseconds of the fastest of five runs, so that other load on the machine matters less.
double BestTime(const std::function<void()>& work);
